/*
 * Checks the exact bits of IDs with a clock that each test controls.
 */
import { expect, test } from 'vitest';
import { Snowflake } from './ids.ts';

const start = Date.UTC(2024, 0);

test('IDs encode time, worker and sequence', () => {
  let time = start;
  const ids = new Snowflake(() => time);
  expect([ids.nextId(), ids.nextId()]).toEqual([4096n, 4097n]);
  time++;
  // One millisecond adds 1 << 22 = 4194304 to the worker's 4096, and the sequence restarts at 0.
  expect(ids.nextId()).toBe(4198400n);
  time -= 5;
  expect(() => ids.nextId()).toThrow('Clock moved backwards. Refusing to generate id for 5 milliseconds');
});

test('a sequence overflow moves to the next millisecond', () => {
  let readings = 0;
  // The first 5000 readings give the same millisecond, so the 4097th ID has to keep reading until
  // the time changes.
  const ids = new Snowflake(() => start + Math.floor(readings++ / 5000));
  const all = Array.from({ length: 4097 }, () => ids.nextId());
  expect(new Set(all).size).toBe(4097);
  expect(all.at(-1)).toBe(4198400n);
});
