/*
 * Checks the order and the failure handling of both queues with promises that the test settles by
 * hand, so no result depends on how long a task takes.
 */
import { expect, test } from 'vitest';
import { pooledConcurrent, serialQueue } from './queue.ts';
import { deferred } from './timing.ts';

/**
 * A timer fires only after the promise callbacks that are already waiting, so tasks that can start
 * have started.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('queued tasks run one at a time, even after a failure', async () => {
  const enqueue = serialQueue();
  const first = deferred();
  const ran: string[] = [];
  const tasks = [enqueue(() => first.promise), enqueue(() => ran.push('second'))];
  await settled();
  expect(ran).toEqual([]);
  first.reject(new Error('failed'));
  await expect(tasks[0]).rejects.toThrow('failed');
  expect(await tasks[1]).toBe(1);
});

test('a pool runs ten tasks at a time in order, and starts no more after a failure', async () => {
  const ends = Array.from({ length: 30 }, () => deferred());
  const started: number[] = [];
  const pool = pooledConcurrent([...ends.keys()], (index) => {
    started.push(index);
    return ends[index]!.promise;
  });
  // No await is needed before this: each worker runs synchronously up to its first task.
  expect(started).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  ends[4]!.resolve();
  await settled();
  expect(started.slice(10)).toEqual([10]);

  ends[2]!.reject(new Error('first'));
  await expect(pool).rejects.toThrow('first');
  // The pool has already rejected, so this later error must change nothing.
  ends[3]!.reject(new Error('second'));
  ends[5]!.resolve();
  await settled();
  expect(started).toHaveLength(11);
});
