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
const isCollection = (value: unknown): value is object => typeof value === 'object' && value !== null;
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
    // Turning a list into a key would expand all of its aliases.
    addPair: (map, key, value) => (isCollection(key) ? 'a key must be a scalar' : (map.set(key, value), '')),
    has: (map, key) => map.has(key),
    keys: Object.keys,
    get: (map, key) => (map as Record<string, unknown>)[String(key)],
    finalize: Object.fromEntries,
    identify: never,
  }),
]);

const schema = CORE_SCHEMA.withTags(mergeTag, numberTag, floatTag, unknownTags);

/** Enough for 25,000 proxies that each merge 20 keys. */
const maxTotalMergeKeys = 500_000;
const maxDepth = 100;
/** What aliases may add to a document, roughly in bytes: enough for 200 groups that share a list of 5000 names. */
const maxExpansion = 50_000_000;
/** What a value counts besides its characters. */
const valueSize = 16;

/**
 * Reads the first document; an empty text gives null, and of two equal keys the last one counts. Throws when aliases or
 * merges make it far larger than its source.
 */
export function readYaml(source: string): unknown {
  const document = loadAll(source, { schema, json: true, maxTotalMergeKeys, maxDepth })[0] ?? null;
  checkExpandedSize(document, maxExpansion + 4 * source.length);
  return document;
}

/** Aliases share one object, so a document is small until somebody copies it or writes it out. */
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
 * Block style with two blanks of indentation, texts always in quotes, a line feed at the end. Takes plain data only:
 * a profile may hold any key, also one that would make a map look like a record.
 */
export function writeYaml(value: unknown): string {
  const writer = new Writer();
  if (hasParts(value)) writer.writeParts(value, '', '');
  else writer.text = oneValue(value, '  ');
  return writer.text;
}

class Writer {
  text = '';
  /** The same few keys stand in thousands of maps. */
  readonly #keys = new Map<string, string>();

  /** `start` stands before the first part: the indentation, or the hyphens of the lists that begin on this line. */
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

/** What YAML refuses, or reads as a line break. The halves of a character count only where they stand alone. */
const unprintable = /[\p{Cc}\p{Cs}\u2028\u2029\ufeff\ufffe\uffff]/u;
/** Nearly all texts have none of these, and one look at them is enough. */
const needsCare = new RegExp(`["\\\\]|${unprintable.source}`, 'u');

/** Whether a text of several lines comes back unchanged from a literal block. */
const isLiteral = (text: string) =>
  text.includes('\n') &&
  !/^[ \t\n]|\n\n$|\n[ \t]+\n?$/.test(text) &&
  !unprintable.test(text.replaceAll('\n', ' '));

function literal(text: string, indent: string): string {
  const hasEnd = text.endsWith('\n');
  const lines = (hasEnd ? text.slice(0, -1) : text).split('\n').map((line) => line && indent + line);
  return `${hasEnd ? '|' : '|-'}\n${lines.join('\n')}\n`;
}

/** The escapes of JSON are those of YAML too, but it leaves some characters as they are. */
const quoted = (text: string) =>
  JSON.stringify(text).replace(
    new RegExp(unprintable, 'gu'),
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/** Keys that other readers would take for something else, or not read at all. */
const unsafeKeys = [
  /^(|true|false|yes|no|on|off|y|n|null|~|\?|:|-|=|<<)$/i,
  /^[-+]?\.?\d|^[-+]?\.(inf|nan)$/i,
  /^[\s[\]{}>,&*#|@%"'`!]|^([-?]|---|\.\.\.) /,
  /\s$|:\s|:$|\s#/,
  unprintable,
];

const keyText = (key: string) => (unsafeKeys.some((form) => form.test(key)) ? quoted(key) : key);

/** Readers look only 1024 characters far for the colon; a longer key needs a question mark before it. */
const longestKey = 1000;
