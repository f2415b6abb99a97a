/**
 * Kinds for the parts of a profile, as providers write them: a name may be a number, a number or a flag may be quoted, a
 * list may have an empty item, and scripts write an empty map as a list.
 */
import { bool, int, json, list, map, text, type Kind } from './record.ts';

export const anyText = text.reading((value) =>
  typeof value === 'number' || typeof value === 'bigint' || typeof value === 'boolean'
    ? String(value)
    : text.read(value),
);

export const anyInt = int.reading((value) =>
  int.read(typeof value === 'string' && value.trim() !== '' ? Number(value) : value),
);

const flags = new Map(
  Object.entries({ true: true, yes: true, on: true, false: false, no: false, off: false }),
);
export const anyBool = bool.reading((value) =>
  bool.read(typeof value === 'string' ? (flags.get(value.trim().toLowerCase()) ?? value) : value),
);

const isEmptyMap = (value: unknown) =>
  typeof value === 'object' && value !== null && Object.keys(value).length === 0;
const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;

export function anyList<T>(item: Kind<T>): Kind<readonly T[]> {
  const items = list(item);
  return items.reading((value) => {
    if (!Array.isArray(value)) return items.read(isEmptyMap(value) ? [] : value);
    return items.read(value.includes(null) ? value.filter((each) => each !== null) : value);
  });
}

export function anyMap<T>(item: Kind<T>): Kind<ReadonlyMap<string, T>> {
  const entries = map(item);
  return entries.reading((value) => entries.read(isEmptyList(value) ? {} : value));
}

const maps = anyMap(json);
/** Addresses by host name, which is compared without case. */
export const hostMap = maps.reading((value) => {
  const hosts = Array.from(maps.read(value));
  return new Map(hosts.map(([name, address]) => [name.trim().toLowerCase(), address]));
});

const texts = anyList(anyText);
const isBlank = (line: unknown) => typeof line === 'string' && line.trim() === '';
/** The lines of a rule list, without blank ones. */
export const ruleLines = texts.reading((value) =>
  texts.read(Array.isArray(value) ? value.filter((line) => !isBlank(line)) : value),
);
