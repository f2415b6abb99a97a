/** Parses YAML as found in subscriptions, and writes the canonical format of the core's configuration. */
import {
  CORE_SCHEMA,
  defineMappingTag,
  defineScalarTag,
  defineSequenceTag,
  loadAll,
  mergeTag,
  NOT_RESOLVED,
  YAMLException,
} from 'js-yaml';
import { indentBrackets } from './yaml-brackets.ts';

/**
 * A plain scalar is a number only if it round-trips to the same characters, so passwords such as 0123 or 1e3
 * stay strings. Large integers become `bigint`.
 */
function exactNumber(source: string): number | bigint | typeof NOT_RESOLVED {
  const value = Number(source);
  if (String(value) === source && Number.isFinite(value)) return value;
  return /^-?[1-9]\d{15,}$/.test(source) ? BigInt(source) : NOT_RESOLVED;
}

const firstChars = '-0123456789'.split('');
const never = () => false;
const isCollection = (value: unknown): value is object => typeof value === 'object' && value !== null;
const numberTag = defineScalarTag('tag:yaml.org,2002:int', {
  implicit: true,
  implicitFirstChars: firstChars,
  // A tagged number that would not round-trip stays a string, too.
  resolve: (source, isExplicit) => {
    const value = exactNumber(source);
    return isExplicit && value === NOT_RESOLVED ? source : value;
  },
  identify: never,
});
const floatTag = defineScalarTag('tag:yaml.org,2002:float', {
  resolve: (source, isExplicit) => (isExplicit ? Number(source) : NOT_RESOLVED),
  identify: never,
});

/** Unknown tags are ignored, and the tagged value is read unchanged. The empty prefix matches all, also "!<str>". */
const unknownTags = [
  defineScalarTag('', { matchByTagPrefix: true, resolve: (source) => source, identify: never }),
  defineSequenceTag<unknown[]>('', {
    matchByTagPrefix: true,
    create: () => [],
    addItem: (list, item) => void list.push(item),
    identify: never,
  }),
  defineMappingTag<Map<unknown, unknown>, object>('', {
    matchByTagPrefix: true,
    create: () => new Map(),
    // Turning a list into a key would expand all of its aliases.
    addPair: (map, key, value) => (isCollection(key) ? 'a key must be a scalar' : (map.set(key, value), '')),
    has: (map, key) => map.has(key),
    keys: Object.keys,
    get: (map, key) => (map as Record<string, unknown>)[String(key)],
    finalize: Object.fromEntries,
    identify: never,
  }),
];

const schema = CORE_SCHEMA.withTags(mergeTag, numberTag, floatTag, unknownTags);

/** Enough for 25,000 proxies that each merge 20 keys. */
const maxTotalMergeKeys = 500_000;
const maxDepth = 100;
/** What aliases may add to a document, roughly in bytes: enough for 200 groups that share a list of 5000 names. */
const maxExpansion = 50_000_000;
/** The overhead counted for each value, in addition to its characters. */
const valueSize = 16;

/**
 * Parses the first document. An empty string gives null, and the last of duplicate keys wins. Throws if
 * aliases or merges make the result far larger than its source.
 */
export function readYaml(source: string): unknown {
  const document = load(source);
  checkExpandedSize(document, maxExpansion + 4 * source.length);
  return document;
}

function load(source: string): unknown {
  const read = (text: string) =>
    loadAll(text, { schema, json: true, maxTotalMergeKeys, maxDepth })[0] ?? null;
  try {
    return read(source);
  } catch (error) {
    if (!(error instanceof YAMLException) || error.reason !== 'deficient indentation') throw error;
    return read(indentBrackets(source));
  }
}

/** Aliases share one object, so a document stays small only until it is copied or serialized. */
function checkExpandedSize(document: unknown, maxSize: number): void {
  let size = 0;
  const visit = (value: unknown, depth: number): void => {
    size += valueSize + depth + (isCollection(value) ? 0 : String(value).length);
    if (size > maxSize || depth > maxDepth) throw new Error('its aliases make the document too large');
    if (Array.isArray(value)) for (const item of value) visit(item, depth + 1);
    else if (isCollection(value))
      for (const [key, item] of Object.entries(value)) {
        size += key.length;
        visit(item, depth + 1);
      }
  };
  visit(document, 0);
}

/**
 * Writes block style with two-space indentation, quoted strings and a final newline. Accepts plain data only:
 * a profile may contain any key, including one that would make a map look like a record.
 */
export function writeYaml(value: unknown): string {
  const writer = new Writer();
  if (hasParts(value)) writer.writeParts(value, '', '');
  else writer.text = oneValue(value, '  ');
  return writer.text;
}

class Writer {
  text = '';
  /** Cache of formatted keys: the same few occur in thousands of maps. */
  readonly #keys = new Map<string, string>();

  /** `start` precedes the first entry: the indentation, or the hyphens of lists that begin on this line. */
  writeParts(parts: object, start: string, indent: string): void {
    if (Array.isArray(parts)) this.#writeList(parts, start, indent);
    else this.#writeMap(parts as Record<string, unknown>, start, indent);
  }

  #writeList(list: readonly unknown[], start: string, indent: string): void {
    const inner = `${indent}  `;
    const hyphen = `${indent}- `;
    let lead = `${start}- `;
    for (const item of list) {
      if (hasParts(item)) this.writeParts(item, lead, inner);
      else this.text += lead + oneValue(item, inner);
      lead = hyphen;
    }
  }

  #writeMap(map: Record<string, unknown>, start: string, indent: string): void {
    const inner = `${indent}  `;
    for (const name of Object.keys(map)) {
      const value = map[name];
      const key = start + this.#key(name, indent);
      if (hasParts(value)) {
        this.text += `${key}:\n`;
        this.writeParts(value, inner, inner);
      } else this.text += `${key}: ${oneValue(value, inner)}`;
      start = indent;
    }
  }

  #key(name: string, indent: string): string {
    let text = this.#keys.get(name);
    if (text === undefined) this.#keys.set(name, (text = keyText(name)));
    return text.length < longestKey ? text : `? ${text}\n${indent}`;
  }
}

function hasParts(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false;
  if (Array.isArray(value)) return value.length > 0;
  for (const _ in value) return true;
  return false;
}

/** A scalar, an empty list or an empty map, up to the end of its last line. */
function oneValue(value: unknown, indent: string): string {
  if (typeof value === 'string') {
    if (!needsCare.test(value)) return `"${value}"\n`;
    return isLiteral(value) ? literal(value, indent) : `${quoted(value)}\n`;
  }
  if (value === null || value === undefined) return 'null\n';
  if (typeof value === 'object') return Array.isArray(value) ? '[]\n' : '{}\n';
  return `${value as number | bigint | boolean}\n`;
}

/** Characters that YAML forbids or reads as a line break. Surrogates match only when unpaired. */
const unprintable = /[\p{Cc}\p{Cs}\u2028\u2029\ufeff\ufffe\uffff]/u;
/** Fast path: almost no string contains any of these. */
const needsCare = new RegExp(`["\\\\]|${unprintable.source}`, 'u');

/** Whether a multi-line string round-trips through a literal block. */
const isLiteral = (text: string) =>
  text.includes('\n') &&
  !/^[ \t\n]|\n\n$|\n[ \t]+\n?$/.test(text) &&
  !unprintable.test(text.replaceAll('\n', ' '));

function literal(text: string, indent: string): string {
  const hasEnd = text.endsWith('\n');
  const lines = (hasEnd ? text.slice(0, -1) : text).split('\n').map((line) => line && indent + line);
  return `${hasEnd ? '|' : '|-'}\n${lines.join('\n')}\n`;
}

/** JSON escapes are valid in YAML, but JSON leaves some unprintable characters unescaped. */
const quoted = (text: string) =>
  JSON.stringify(text).replace(
    new RegExp(unprintable, 'gu'),
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/** Keys that other parsers would misread or reject unless quoted. */
const unsafeKeys = [
  /^(|true|false|yes|no|on|off|y|n|null|~|\?|:|-|=|<<)$/i,
  /^[-+]?\.?\d|^[-+]?\.(inf|nan)$/i,
  /^[\s[\]{}>,&*#|@%"'`!]|^([-?]|---|\.\.\.) /,
  /\s$|:\s|:$|\s#/,
  unprintable,
];

const keyText = (key: string) => (unsafeKeys.some((form) => form.test(key)) ? quoted(key) : key);

/** Parsers look ahead only 1024 characters for the colon, so a longer key needs the explicit "? " form. */
const longestKey = 1000;
