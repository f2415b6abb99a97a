import { atom } from 'jotai';
import { atomTree } from 'jotai-family';
import type { Holder } from './atoms.ts';

type AnyRecord = Readonly<Record<PropertyKey, unknown>>;

/** Cached per holder and field name, so components can call `field` during render. */
const fields = atomTree(([record, name]: readonly [Holder<AnyRecord>, PropertyKey]): Holder<unknown> =>
  atom(
    (get) => get(record)[name],
    (_get, set, next) =>
      set(record, (old) => ({ ...old, [name]: next instanceof Function ? next(old[name]) : next })),
  ),
);

/** A holder for one field of a record. Setting it leaves the other fields unchanged. */
export const field = <R extends object, N extends keyof R>(record: Holder<R>, name: N): Holder<R[N]> =>
  fields([record as unknown as Holder<AnyRecord>, name]) as Holder<R[N]>;
