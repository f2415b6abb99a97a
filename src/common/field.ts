import { atom } from 'jotai';
import { atomTree } from 'jotai-family';
import type { Holder } from './atoms.ts';

type AnyRecord = Readonly<Record<PropertyKey, unknown>>;

/** One for each holder and name, so that components may ask for it while they render. */
const fields = atomTree(([record, name]: readonly [Holder<AnyRecord>, PropertyKey]): Holder<unknown> =>
  atom(
    (get) => get(record)[name],
    (_get, set, next) =>
      set(record, (old) => ({ ...old, [name]: next instanceof Function ? next(old[name]) : next })),
  ),
);

/** One field of a stored record as a value of its own: setting it leaves all others as they are. */
export const field = <R extends object, N extends keyof R>(record: Holder<R>, name: N): Holder<R[N]> =>
  fields([record as unknown as Holder<AnyRecord>, name]) as Holder<R[N]>;
