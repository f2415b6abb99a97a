import { expect, test } from 'vitest';
import { serialQueue } from './queue.ts';
import { deferred } from './timing.ts';

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('tasks in a queue run one after another, also behind a failed one', async () => {
  const inTurn = serialQueue();
  const first = deferred();
  const ran: string[] = [];
  const tasks = [inTurn(() => first.promise), inTurn(() => ran.push('second'))];
  await settled();
  expect(ran).toEqual([]);
  first.reject(new Error('failed'));
  await expect(tasks[0]).rejects.toThrow('failed');
  expect(await tasks[1]).toBe(1);
});
