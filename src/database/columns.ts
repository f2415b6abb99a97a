/** Column types: how values of the app's records are stored. */
import { customType } from 'drizzle-orm/sqlite-core';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import type { Kind } from '../../values/record.ts';
import { fromSeconds, type DateTime } from '../../values/time.ts';

const column = <T>(
  type: 'INTEGER' | 'TEXT',
  toDriver: (value: T) => unknown,
  fromDriver: (stored: unknown) => T,
) => customType<{ data: T }>({ dataType: () => type, toDriver, fromDriver });

export const int64Column = column<bigint>('INTEGER', (id) => id, (stored) => BigInt(stored as bigint)); // prettier-ignore

/** Whole seconds since 1970. */
export const secondsColumn = column<DateTime>(
  'INTEGER',
  (time) => Math.floor(time.us / 1e6),
  (stored) => fromSeconds(Number(stored)),
);

/** A duration: microseconds in memory, milliseconds in the database. */
export const millisecondsColumn = column<number>(
  'INTEGER',
  (us) => Math.trunc(us / 1000),
  (stored) => Number(stored) * 1000,
);

/** Any value that has a JSON form. */
export const jsonColumn = <T>({ read, write }: Pick<Kind<T>, 'read' | 'write'>) =>
  column<T>(
    'TEXT',
    (value) => writeJson(write(value)),
    (stored) => read(parseJson(stored as string)),
  );

/** A choice member, stored as its JSON value. */
export const choiceColumn = <M extends string>({ read, write }: Pick<Kind<M>, 'read' | 'write'>) =>
  column<M>('TEXT', write, read);
