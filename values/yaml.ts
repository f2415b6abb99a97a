/** Reads YAML as subscriptions write it, and writes the one fixed text form of the core's configuration. */
import {
  CORE_SCHEMA,
  defineMappingTag,
  defineScalarTag,
  defineSequenceTag,
  loadAll,
  mergeTag,
  NOT_RESOLVED,
} from 'js-yaml';
import { jsonOf, textOf } from './record.ts';

/**
 * A plain scalar is a number only if that number is written with the same characters: passwords such as 0123 or 1e3
 * stay texts, and long numbers keep their digits.
 */
function exactNumber(source: string): number | bigint | typeof NOT_RESOLVED {
  const value = Number(source);
  if (String(value) === source && Number.isFinite(value)) return value;
  return /^-?[1-9]\d{15,}$/.test(source) ? BigInt(source) : NOT_RESOLVED;
}

const firstChars = '-0123456789'.split('');
const never = () => false;
const numberTag = defineScalarTag('tag:yaml.org,2002:int', {
  implicit: true,
  implicitFirstChars: firstChars,
  resolve: exactNumber,
  identify: never,
});
const floatTag = defineScalarTag('tag:yaml.org,2002:float', {
  resolve: (source, isExplicit) => (isExplicit ? Number(source) : NOT_RESOLVED),
  identify: never,
});

/** Tags that nobody defines are ignored; what stands behind them is read as it is. */
const unknownTags = ['!', 'tag:'].flatMap((prefix) => [
  defineScalarTag(prefix, { matchByTagPrefix: true, resolve: (source) => source, identify: never }),
  defineSequenceTag<unknown[]>(prefix, {
    matchByTagPrefix: true,
    create: () => [],
    addItem: (list, item) => void list.push(item),
    identify: never,
  }),
  defineMappingTag<Map<unknown, unknown>, object>(prefix, {
    matchByTagPrefix: true,
    create: () => new Map(),
    addPair: (map, key, value) => (map.set(key, value), ''),
    has: (map, key) => map.has(key),
    keys: Object.keys,
    get: (map, key) => (map as Record<string, unknown>)[String(key)],
    finalize: Object.fromEntries,
    identify: never,
  }),
]);

const schema = CORE_SCHEMA.withTags(mergeTag, numberTag, floatTag, unknownTags);

/** Reads the first document; an empty text gives null, and of two equal keys the last one counts. */
export function readYaml(source: string): unknown {
  return loadAll(source, { schema, json: true, maxTotalMergeKeys: -1 })[0] ?? null;
}

/** Block style with two blanks of indentation, texts always in quotes, a line feed at the end. */
export function writeYaml(value: unknown): string {
  const lines: string[] = [];
  writeBlock(value, '', '', lines);
  return lines.join('\n') + '\n';
}

/** Writes a value behind `lead`, the text that its first line begins with. */
function writeBlock(value: unknown, lead: string, indent: string, lines: string[]): void {
  const plain = jsonOf(value);
  if (Array.isArray(plain) && plain.length > 0) {
    if (lead.endsWith(':')) lines.push(lead);
    const first = lead && !lead.endsWith(':') ? `${lead} ` : indent;
    for (const [index, item] of plain.entries())
      writeBlock(item, `${index === 0 ? first : indent}-`, `${indent}  `, lines);
    return;
  }
  if (typeof plain === 'object' && plain !== null && !Array.isArray(plain)) {
    const entries = Object.entries(plain).filter(([, part]) => part !== undefined);
    if (entries.length > 0) {
      if (lead.endsWith(':')) lines.push(lead);
      const first = lead && !lead.endsWith(':') ? `${lead} ` : indent;
      for (const [index, [key, part]] of entries.entries())
        writeBlock(part, `${index === 0 ? first : indent}${keyText(key)}:`, `${indent}  `, lines);
      return;
    }
  }
  const start = lead ? `${lead} ` : '';
  if (typeof plain === 'string' && isLiteral(plain)) {
    const ends = plain.endsWith('\n');
    lines.push(start + (ends ? '|' : '|-'));
    const body = (ends ? plain.slice(0, -1) : plain).split('\n');
    for (const line of body) lines.push(line && (indent || '  ') + line);
    return;
  }
  lines.push(start + scalarText(plain));
}

/** Whether a text of several lines comes back unchanged from a literal block. */
const isLiteral = (text: string) =>
  text.includes('\n') &&
  !/^[ \t\n]|\n\n$|\n[ \t]+\n?$/.test(text) &&
  !needsEscapes(text.replaceAll('\n', ''));

const needsEscapes = (text: string) =>
  // oxlint-disable-next-line no-control-regex -- these are the characters that YAML refuses
  /[\u0000-\u001f\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/.test(text) || !text.isWellFormed();

function quoted(text: string): string {
  if (!needsEscapes(text)) return `"${text.replace(/["\\]/g, '\\$&')}"`;
  return JSON.stringify(text).replace(
    /[\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

function scalarText(value: unknown): string {
  if (typeof value === 'string') return quoted(value);
  if (typeof value === 'object' && value !== null) return Array.isArray(value) ? '[]' : '{}';
  return textOf(value ?? null);
}

/** Keys that other readers would take for something else, or not read at all. */
const unsafeKey =
  /^(true|false|null|~|\?|:|-|<<)$|^\s|\s$|^[[\]{}>,&*#|@%"'`!]|^-?\d+(\.\d+)?$|^[-+.]?\d|^[-?] |:\s|:$|\s#/i;

const keyText = (key: string) => (key === '' || unsafeKey.test(key) || needsEscapes(key) ? quoted(key) : key);
