import { expect, test, vi } from 'vitest';
import { bool, list, record, text } from '../../values/record.ts';
import { holder, newStore } from './atoms.ts';
import { field } from './field.ts';

const Inner = record('FieldTestInner', { isOn: bool.or(false) });
const Outer = record('FieldTestOuter', { names: list(text).or([]), inner: Inner.or(Inner()) });

test('a field, even a nested one, can be subscribed to and set on its own', () => {
  const store = newStore();
  const outer = holder(Outer());
  const isOn = field(field(outer, 'inner'), 'isOn');
  const listener = vi.fn();
  store.sub(isOn, listener);
  store.set(field(outer, 'names'), (names) => [...names, 'a']);
  expect(listener).not.toHaveBeenCalled();
  store.set(field(field(outer, 'inner'), 'isOn'), true);
  expect(listener).toHaveBeenCalledOnce();
  expect(store.get(outer)).toEqual(Outer({ names: ['a'], inner: Inner({ isOn: true }) }));
});
