/** JSON in which whole numbers keep all their digits: those above 2^53 are `bigint`. Records write themselves. */
import { parse } from 'lossless-json';
import { jsonOf } from './record.ts';

const parseNumber = (digits: string): number | bigint => {
  const value = Number(digits);
  return Number.isSafeInteger(value) || !/^-?\d+$/.test(digits) ? value : BigInt(digits);
};

/** Of two equal keys the last one counts. Fails with a `SyntaxError`. */
export function parseJson(source: string): unknown {
  try {
    // Only a whole number of 16 digits or more can lose any, and the built-in parser is far faster.
    return /(^|[[:,])\s*-?\d{16}/.test(source)
      ? parse(source, undefined, { parseNumber, onDuplicateKey: ({ newValue }) => newValue })
      : (JSON.parse(source) as unknown);
  } catch (error) {
    // The parsers quote the text around the fault, which may be a secret.
    const place = /( at position \d+)[^"']*$/.exec(String(error))?.[1] ?? '';
    throw new SyntaxError(`The text is not valid JSON${place}`);
  }
}

/** Stands before a 64-bit number until its quotes are taken off. Nobody outside can know it and write it into a text. */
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
