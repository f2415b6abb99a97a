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
  const writer = new Writer();
  writer.write(value, '', '');
  return writer.lines.join('\n') + '\n';
}

class Writer {
  readonly lines: string[] = [];
  /** The same few keys stand in thousands of maps. */
  readonly #keys = new Map<string, string>();

  /** Writes a value behind `lead`, the text that its first line begins with: a key, or the hyphens of lists. */
  write(value: unknown, lead: string, indent: string): void {
    if (typeof value === 'string') return this.#writeText(value, lead, indent);
    const plain = jsonOf(value);
    if (typeof plain !== 'object' || plain === null) return this.#writeLine(lead, textOf(plain ?? null));
    const isList = Array.isArray(plain);
    const parts = isList ? plain : Object.entries(plain).filter(([, part]) => part !== undefined);
    if (parts.length === 0) return this.#writeLine(lead, isList ? '[]' : '{}');

    // Behind a key the parts begin on a line of their own, behind a hyphen on the same.
    const isBehindKey = lead.endsWith(':');
    if (isBehindKey) this.lines.push(lead);
    let start = lead && !isBehindKey ? `${lead} ` : indent;
    const inner = `${indent}  `;
    for (const part of parts) {
      if (isList) this.write(part, `${start}-`, inner);
      else
        this.write(
          (part as [string, unknown])[1],
          `${start}${this.#key((part as [string, unknown])[0])}:`,
          inner,
        );
      start = indent;
    }
  }

  #writeLine(lead: string, text: string): void {
    this.lines.push(lead ? `${lead} ${text}` : text);
  }

  #writeText(text: string, lead: string, indent: string): void {
    if (!isLiteral(text)) return this.#writeLine(lead, quoted(text));
    const hasEnd = text.endsWith('\n');
    this.#writeLine(lead, hasEnd ? '|' : '|-');
    for (const line of (hasEnd ? text.slice(0, -1) : text).split('\n'))
      this.lines.push(line && (indent || '  ') + line);
  }

  #key(name: string): string {
    let text = this.#keys.get(name);
    if (text === undefined) this.#keys.set(name, (text = keyText(name)));
    return text;
  }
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

/** Keys that other readers would take for something else, or not read at all. */
const unsafeKey =
  /^(true|false|null|~|\?|:|-|<<)$|^\s|\s$|^[[\]{}>,&*#|@%"'`!]|^-?\d+(\.\d+)?$|^[-+.]?\d|^[-?] |:\s|:$|\s#/i;

const keyText = (key: string) => (key === '' || unsafeKey.test(key) || needsEscapes(key) ? quoted(key) : key);
