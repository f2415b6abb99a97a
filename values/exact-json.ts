/** JSON with exact integers: those above 2^53 are `bigint`. Records use their declared writer. */
import { parse } from 'lossless-json';
import { jsonOf } from './record.ts';

const parseNumber = (digits: string): number | bigint => {
  const value = Number(digits);
  return Number.isSafeInteger(value) || !/^-?\d+$/.test(digits) ? value : BigInt(digits);
};

/** The last of duplicate keys wins. Throws a `SyntaxError` for invalid JSON. */
export function parseJson(source: string): unknown {
  try {
    // Only integers of 16 digits or more can lose precision, and the built-in parser is far faster.
    return /(^|[[:,])\s*-?\d{16}/.test(source)
      ? parse(source, undefined, { parseNumber, onDuplicateKey: ({ newValue }) => newValue })
      : (JSON.parse(source) as unknown);
  } catch (error) {
    // The parsers quote the source around the error, which may contain a secret.
    const place = /( at position \d+)[^"']*$/.exec(String(error))?.[1] ?? '';
    throw new SyntaxError(`The text is not valid JSON${place}`);
  }
}

/** Marks a stringified bigint so that its quotes can be removed. Random, so that input cannot forge it. */
const mark = `int${Math.random()}:`;
const marked = new RegExp(`"${mark}(-?\\d+)"`, 'g');

export function writeJson(value: unknown, indent?: number): string {
  let isMarked = false;
  const plain = (_key: string, part: unknown): unknown => {
    if (typeof part !== 'bigint') return jsonOf(part);
    isMarked = true;
    return mark + part;
  };
  const text = JSON.stringify(value, plain, indent);
  return isMarked ? text.replace(marked, '$1') : text;
}
