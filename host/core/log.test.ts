/*
 * Replaces `console.log` with a spy and compares what a `Log` prints for repeated causes, first
 * below its level and then at it.
 */
import { expect, test, vi } from 'vitest';
import { Log } from './log.ts';

test('below the log level, the terminal shows each cause of warnings once', () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  const log = new Log(() => {});
  const fail = (host: string, cause: string) => log.write('warning', `${host}: ${cause}`, cause);
  log.level = 'error';
  for (const host of ['a.test', 'b.test']) fail(host, 'offline');
  fail('c.test', 'rejected');
  // Now warnings pass the level by themselves, so "offline" is printed again.
  log.level = 'warning';
  fail('d.test', 'offline');
  expect(printed.mock.calls.flat()).toEqual([
    'core warning: a.test: offline',
    'core warning: c.test: rejected',
    'core warning: d.test: offline',
  ]);
  printed.mockRestore();
});
