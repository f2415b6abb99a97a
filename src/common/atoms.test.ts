import { atom } from 'jotai';
import { expect, test, vi } from 'vitest';
import { int, record } from '../../values/record.ts';
import { action, Action, derived, holder, listen, loaded, newStore } from './atoms.ts';

const Point = record('AtomsTestPoint', { x: int.or(0), y: int.or(0) });

test('records are compared by content, lists by identity', () => {
  const store = newStore();
  const point = holder(Point());
  const items = holder<readonly number[]>([]);
  const listener = vi.fn();
  store.sub(point, listener);
  store.sub(items, listener);
  store.set(point, Point());
  expect(listener).toHaveBeenCalledTimes(0);
  store.set(point, (old) => ({ ...old, x: 1 }));
  store.set(items, []);
  expect(listener).toHaveBeenCalledTimes(2);
});

test('a derived value notifies subscribers only when its content changes', () => {
  const store = newStore();
  const numbers = holder<readonly number[]>([1, 2]);
  const even = derived((get) => get(numbers).filter((n) => n % 2 === 0));
  const listener = vi.fn();
  store.sub(even, listener);
  store.set(numbers, [2, 3]);
  expect(listener).not.toHaveBeenCalled();
  store.set(numbers, [4]);
  expect(listener).toHaveBeenCalledOnce();
});

test('a loaded value keeps its last result while reloading and after a failure', async () => {
  const store = newStore();
  let next = Promise.resolve(1);
  const value = loaded(() => next);
  store.sub(value, () => {});
  await vi.waitFor(() => expect(store.get(value)).toEqual({ status: 'fulfilled', value: 1 }));
  next = Promise.reject(new Error('no response'));
  await expect(store.set(value)).rejects.toThrow('no response');
  await vi.waitFor(() => expect(store.get(value)).toMatchObject({ status: 'rejected', value: 1 }));
});

test('a value with keep: false resets after its last subscriber leaves', async () => {
  const store = newStore();
  const query = holder('', { keep: false });
  const stop = store.sub(query, () => {});
  store.set(query, 'abc');
  stop();
  await vi.waitFor(() => expect(store.get(query)).toBe(''));
});

test('each store has its own actions, and a listener gets the old and new value', async () => {
  const count = holder(0);
  class Counter extends Action {
    add() {
      this.set(count, this.get(count) + 1);
    }
  }
  const counter = action(Counter);
  const [a, b] = [newStore(), newStore()];
  const changes: unknown[] = [];
  const stop = listen(a, count, (next, previous) => void changes.push([next, previous]));
  a.get(counter).add();
  b.get(counter).add();
  a.set(atom(null, (_get, set) => (set(count, 5), set(count, 7)))); // notifies once, at the end
  stop();
  a.get(counter).add();
  expect([a.get(count), b.get(count)]).toEqual([8, 1]);
  await vi.waitFor(() => expect(changes).toEqual([[1, 0], [7, 1]])); // prettier-ignore
});
