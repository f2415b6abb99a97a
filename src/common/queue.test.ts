import { expect, test } from 'vitest';
import { pooledConcurrent, serialQueue } from './queue.ts';
import { deferred } from './timing.ts';

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('at most ten tasks run at once; after a failure none is started', async () => {
  const started: ReturnType<typeof deferred<void>>[] = [];
  const task = () => started[started.push(deferred()) - 1]!.promise;
  const all = pooledConcurrent(Array.from({ length: 30 }), task);
  expect(started).toHaveLength(10);
  started[3]!.resolve();
  await settled();
  expect(started).toHaveLength(11);
  started[1]!.reject(new Error('first'));
  await expect(all).rejects.toThrow('first');
  started[2]!.reject(new Error('second'));
  started[0]!.resolve();
  await settled();
  expect(started).toHaveLength(11);
  await pooledConcurrent([], task);
});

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
