/** Value records: the type, defaults, JSON reader and writer, and string form derive from one declaration. */

import { isoText, parseDateTime, spanText, type DateTime } from './time.ts';

/** A kind of value. `D` is true when a record may be built without the field, because it has a default. */
export interface Kind<T, D extends boolean = false> extends Core<T> {
  /** Type-level only: distinguishes kinds with and without a default. */
  readonly hasDefault?: D;
  /** The default for a field that is not given, or missing or null in JSON. `or(null)` makes the field optional. */
  or(value: null): Kind<T | null, true>;
  or(value: T): Kind<T, true>;
  /** Like `or`, but creates a new default each time. */
  orNew(make: () => T): Kind<T, true>;
  /** Like `or`, but invalid content also yields the default. Only the wrong outer JSON type still fails. */
  lenient(value: T): Kind<T, true>;
  /** The JSON key, where it differs from the field name. */
  as(key: string): Kind<T, D>;
  /** Read from JSON, but never written or included in the string form. */
  secret(): Kind<T, D>;
  /** Overrides the reader for this field. */
  reading(read: (json: unknown) => T): Kind<T, D>;
}

interface Core<T> {
  read: (json: unknown) => T;
  write: (value: T) => unknown;
  text: (value: T) => string;
  /** Whether the JSON value has the right outer type. */
  fits?(json: unknown): boolean;
  initial?: () => T;
  key?: string;
  isSecret?: boolean;
}

export type Of<K> = K extends Core<infer T> ? T : never;

export class ReadError extends Error {
  /** The value's path in the document, for example "dns.nameserver". */
  path = '';

  /** The message, prefixed with the path. */
  override toString(): string {
    return this.path ? `${this.path}: ${this.message}` : this.message;
  }
}

export function fail(wanted: string, json: unknown): never {
  throw new ReadError(`expected ${wanted}, got ${shown(json)}`);
}

/** Strings, arrays and objects may contain a secret, so messages give only their type. */
function shown(json: unknown): string {
  if (typeof json === 'string') return 'a string';
  if (Array.isArray(json)) return 'a list';
  return isObject(json) ? 'an object' : textOf(json);
}

function readSecretly<T>(read: (json: unknown) => T, json: unknown): T {
  try {
    return read(json);
  } catch {
    throw new ReadError('this secret cannot be read');
  }
}

/** Defaults are shared by all records, so they are frozen. */
const always = <T>(value: T) => (Object.freeze(value), () => value);

export function kind<T>(core: Core<T>): Kind<T> {
  const change = (part: Partial<Core<any>>) => kind({ ...core, ...part }) as Kind<any, any>;
  return {
    ...core,
    or: (value: unknown) => change({ initial: always(value) }),
    orNew: (make) => change({ initial: make }),
    lenient: (value) =>
      change({
        initial: always(value),
        read(json) {
          if (core.fits && !core.fits(json)) return core.read(json);
          try {
            return core.read(json);
          } catch {
            return value;
          }
        },
      }),
    as: (key) => change({ key }),
    secret: () => change({ isSecret: true, read: (json) => readSecretly(core.read, json) }),
    reading: (read) => change({ read }),
  };
}

const same = (value: unknown) => value;
const isObject = (json: unknown): json is Record<string, unknown> =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

export const text = kind<string>({
  read: (json) => (typeof json === 'string' ? json : fail('a string', json)),
  write: same,
  text: same as never,
});
export const bool = kind<boolean>({
  read: (json) => (typeof json === 'boolean' ? json : fail('true or false', json)),
  write: same,
  text: String,
});

const finite = (json: unknown): number =>
  (typeof json === 'number' && Number.isFinite(json)) || typeof json === 'bigint'
    ? Number(json)
    : fail('a number', json);

/** An integer up to 2^53: ports, counts, delays, bytes. */
export const int = kind<number>({
  read: (json) => Math.trunc(finite(json)) + 0,
  write: same,
  text: String,
});
/** An exact 64-bit integer, for ids. */
export const int64 = kind<bigint>({
  read: (json) =>
    typeof json === 'bigint' && BigInt.asIntN(64, json) === json
      ? json
      : typeof json === 'number' && Math.abs(json) < 2 ** 53
        ? BigInt(Math.trunc(json))
        : fail('a number with all its digits', json),
  write: same,
  text: String,
});
export const real = kind<number>({
  read: finite,
  write: same,
  text: (value) => (Object.is(value, -0) ? '-0.0' : String(value).replace(/^-?\d+$/, '$&.0')),
});
export const dateTime = kind<DateTime>({
  read: (json) => parseDateTime(text.read(json)) ?? fail('a date and time', json),
  write: (value) => isoText(value),
  text: (value) => isoText(value, ' '),
});
/** A duration in microseconds. */
export const duration = kind<number>({ ...int, text: spanText });
/** Any JSON value, taken as it is. */
export const json = kind<unknown>({ read: same, write: same, text: textOf });

/** A value that never leaves the page: a callback, a React node. */
export const opaque = <T>() => kind<T>({ read: (json) => fail('nothing', json), write: same, text: textOf });

export const list = <T>(item: Core<T>) =>
  kind<readonly T[]>({
    fits: Array.isArray,
    read: (json) =>
      Array.isArray(json) ? Object.freeze(json.map((each) => item.read(each))) : fail('a list', json),
    write: (value) => value.map(item.write),
    text: (value) => `[${value.map(item.text).join(', ')}]`,
  });
export const set = <T>(item: Core<T>) =>
  kind<ReadonlySet<T>>({
    fits: Array.isArray,
    read: (json) => new Set(list(item).read(json)),
    write: (value) => Array.from(value, item.write),
    text: (value) => `{${Array.from(value, item.text).join(', ')}}`,
  });
export const map = <T>(item: Core<T>) =>
  kind<ReadonlyMap<string, T>>({
    fits: isObject,
    read(json) {
      if (!isObject(json)) fail('an object', json);
      const read = new Map<string, T>();
      for (const key of Object.keys(json)) read.set(key, item.read(json[key]));
      return read;
    },
    write: (value) => Object.fromEntries(Array.from(value, ([key, each]) => [key, item.write(each)])),
    text: (value) => `{${Array.from(value, ([key, each]) => `${key}: ${item.text(each)}`).join(', ')}}`,
  });

/** An enum. Values are the member names; pass an object to map them to other JSON values. */
export function choice<const M extends string>(
  name: string,
  members: readonly M[] | Readonly<Record<M, string | number>>,
) {
  const names = (Array.isArray(members) ? members : Object.keys(members)) as readonly M[];
  const wire = (Array.isArray(members) ? Object.fromEntries(names.map((m) => [m, m])) : members) as Readonly<
    Record<M, string | number>
  >;
  const byWire = new Map<unknown, M>(names.toReversed().map((m) => [wire[m], m]));
  const all = () => Object.values(wire).join(', ');
  return Object.assign(
    kind<M>({
      read(json) {
        if (json == null) throw new ReadError(`A value must be provided. Supported values: ${all()}`);
        const member = byWire.get(json);
        if (member !== undefined) return member;
        const given = typeof json === 'string' ? json : shown(json);
        throw new ReadError(`\`${given}\` is not one of the supported values: ${all()}`);
      },
      write: (member) => wire[member],
      text: (member) => `${name}.${member}`,
    }),
    { names, wire },
  );
}

type Fields = Readonly<Record<string, Kind<any, any>>>;
type Flat<T> = { [P in keyof T]: T[P] } & {};
type Value<N, F extends Fields> = Flat<{ readonly $kind: N } & { readonly [P in keyof F]: Of<F[P]> }>;
type Init<F extends Fields> = Flat<
  { readonly [P in keyof F as F[P] extends Kind<any, true> ? never : P]: Of<F[P]> } & {
    readonly [P in keyof F as F[P] extends Kind<any, true> ? P : never]?: Of<F[P]>;
  }
>;
type Make<N, F extends Fields> =
  {} extends Init<F> ? (init?: Init<F>) => Value<N, F> : (init: Init<F>) => Value<N, F>;

const kinds = new Map<unknown, Core<any>>();
export const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => '-' + letter.toLowerCase());

/** Declares a record. Call the result to build one; `keys` derives the JSON keys from the field names. */
export function record<const N extends string, F extends Fields>(
  name: N,
  fields: F,
  keys: (field: string) => string = String,
) {
  const all = Object.entries(fields).map(([field, kind]) => ({ field, kind, key: kind.key ?? keys(field) }));
  const shown = all.filter(({ kind }) => !kind.isSecret);
  const make = (init: Record<string, unknown> = {}) => {
    const value: Record<string, unknown> = { $kind: name };
    for (const { field, kind } of all)
      value[field] = init[field] === undefined ? kind.initial?.() : init[field];
    return value as Value<N, F>;
  };
  const self = kind<Value<N, F>>({
    fits: isObject,
    read(json) {
      if (!isObject(json)) fail(`an object for ${name}`, json);
      const value: Record<string, unknown> = { $kind: name };
      for (const { field, kind, key } of all) {
        const part = json[key];
        try {
          value[field] = part == null && kind.initial ? kind.initial() : kind.read(part);
        } catch (error) {
          if (error instanceof ReadError) error.path = error.path ? `${key}.${error.path}` : key;
          throw error;
        }
      }
      return value as Value<N, F>;
    },
    write(value: any) {
      const out: Record<string, unknown> = {};
      for (const { field, kind, key } of shown)
        out[key] = value[field] === null ? null : kind.write(value[field]);
      return out;
    },
    text: (value: any) =>
      `${name}(${shown.map(({ field, kind }) => `${field}: ${value[field] === null ? 'null' : kind.text(value[field])}`).join(', ')})`,
  });
  if (kinds.has(name)) throw new Error(`Two records are called ${name}`);
  kinds.set(name, self);
  return Object.assign(make as Make<N, F>, self);
}

/** Finds a record's declaration. Throws if it is not loaded, as in a worker, rather than write it wrongly. */
function ownKind(value: object): Core<any> | undefined {
  const name = (value as any).$kind;
  if (name === undefined) return undefined;
  return kinds.get(name) ?? throwError(`The record ${name} is not declared here`);
}

function throwError(message: string): never {
  throw new Error(message);
}

/** The string form of any value: records by their fields, collections by their elements. */
export function textOf(value: unknown): string {
  if (typeof value === 'function') return `Function(${value.name})`;
  if (typeof value !== 'object' || value === null) return String(value);
  if (Array.isArray(value)) return list({ text: textOf } as Core<unknown>).text(value);
  if (value instanceof Set) return set({ text: textOf } as Core<unknown>).text(value);
  if (value instanceof Map) return map({ text: textOf } as Core<unknown>).text(value);
  const own = ownKind(value);
  return own ? own.text(value) : map({ text: textOf } as Core<unknown>).text(new Map(Object.entries(value)));
}

/** Converts a value for JSON: records by their declared writer, sets to arrays, maps to objects. */
export function jsonOf(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Set) return [...value];
  if (value instanceof Map) return Object.fromEntries(value);
  const own = ownKind(value);
  return own ? own.write(value) : value;
}
