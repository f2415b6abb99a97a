import { expect, test, vi } from 'vitest';
import { commonPrint } from './app-log.ts';

test('lines are printed and passed to listeners without the secrets in their URLs', () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  const received: unknown[] = [];
  const stop = commonPrint.listen((...line) => received.push(line));
  commonPrint.log(new Error('GET https://me:pass@a.example:8443/sub?token=secret failed'), 'warning');
  stop();
  commonPrint.log('later');
  expect(received).toEqual([['[APP] Error: GET https://a.example:8443 failed', 'warning']]);
  expect(printed.mock.calls).toEqual([['[APP] Error: GET https://a.example:8443 failed'], ['[APP] later']]);
  printed.mockRestore();
});
