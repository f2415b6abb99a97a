/** The app's additions to jotai. They are all ordinary atoms, so jotai's own hooks and functions accept them. */
import { atom, createStore, type Atom, type Getter, type Setter, type WritableAtom } from 'jotai';
import { selectAtom, unwrap } from 'jotai/utils';
import { equal } from '../../values/equal.ts';

export type Store = ReturnType<typeof createStore>;
export type Access = Pick<Store, 'get' | 'set'>;
export type Holder<T> = WritableAtom<T, [T | ((value: T) => T)], void>;
export type Loaded<T> = {
  status: 'pending' | 'fulfilled' | 'rejected';
  value?: T | undefined;
  reason?: unknown;
};

/** Records are compared by content; lists, maps and all other objects by identity. */
const sameValue = (a: unknown, b: unknown) =>
  Object.is(a, b) || (a instanceof Object && '$kind' in a && equal(a, b));

/** A writable value. Setting an equal value notifies nobody. An initial `Error` is thrown until a value is set. */
export function holder<T>(initial: T | Error, { same = sameValue, keep = true } = {}): Holder<T> {
  const value = atom(initial);
  const watch = keep ? null : whenUnwatched((set) => set(value, initial));
  const read = (get: Getter) => {
    if (watch) get(watch);
    const now = get(value);
    if (now instanceof Error) throw now;
    return now;
  };
  return atom(read, (get, set, next) => {
    const result = next instanceof Function ? next(read(get)) : next;
    if (!same(get(value), result)) set(value, result);
  });
}

/** A computed value. Subscribers are notified only when the content of the result changes. */
export const derived = <T>(read: (get: Getter) => T): Atom<T> =>
  selectAtom(atom(read), (value) => value, equal);

/** An async value. It keeps the previous result while reloading and after a failure. `set` reloads it. */
export function loaded<T>(load: (get: Getter) => Promise<T>): WritableAtom<Loaded<T>, [], Promise<T>> {
  // Setting a new object here reruns the request.
  const round = atom({});
  const request = atom((get) => {
    get(round);
    return load(get);
  });
  const outcome = atom(async (get): Promise<Loaded<T>> => (await Promise.allSettled([get(request)]))[0]);
  const latest = unwrap(outcome, (): Loaded<T> => ({ status: 'pending' }));
  const current = selectAtom(latest, (now, before?: Loaded<T>) => ({ value: before?.value, ...now }), equal);
  const watch = whenUnwatched((set) => set(round, {}));
  const read = (get: Getter) => {
    get(watch);
    return get(current);
  };
  const reload = (get: Getter, set: Setter) => {
    set(round, {});
    return get(request);
  };
  return atom(read, reload);
}

/** Calls `drop` once the atom has had no subscribers for a tick. (A remounting screen unsubscribes only briefly.) */
function whenUnwatched(drop: (set: Setter) => void) {
  const watched = atom(false);
  const watch = atom(null, (get, set, now: boolean) => {
    set(watched, now);
    if (now) return;
    setTimeout(() => {
      if (!get(watched)) drop(set);
    });
  });
  watch.onMount = (setWatched) => {
    setWatched(true);
    return () => setWatched(false);
  };
  return watch;
}

/** Calls `listener` after every change, outside React. Returns the unsubscribe function. */
export function listen<T>(
  store: Store,
  source: Atom<T>,
  listener: (next: T, previous?: T) => void,
  { now = false } = {},
) {
  let current = store.get(source);
  const notify = async (previous?: T) => listener(current, previous); // async, so its errors never reach the setter
  if (now) void notify();
  return store.sub(source, () => {
    const previous = current;
    current = store.get(source);
    if (current !== previous) void notify(previous);
  });
}

const storeProvider = holder<Store>(new Error('Make the store with newStore()'));

/** Create every store here, so that actions can find their store. */
export function newStore(): Store {
  const store = createStore();
  store.set(storeProvider, store);
  return store;
}

/** Base of the action classes. `get` and `set` are those of the store. */
export class Action {
  constructor(
    readonly get: Store['get'],
    readonly set: Store['set'],
  ) {}
}

/** Gives each store its own instance of an action class, made on first use and then kept. */
export function action<A extends Action>(Class: new (get: Store['get'], set: Store['set']) => A): Atom<A> {
  const instances = new WeakMap<Store, A>();
  return atom((get) => {
    const store = get(storeProvider);
    if (!instances.has(store)) instances.set(store, new Class(store.get, store.set));
    return instances.get(store)!;
  });
}
