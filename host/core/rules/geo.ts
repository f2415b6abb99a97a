/** Looks up the country of an IP address. */
import { readFile } from 'node:fs/promises';
import { Reader } from 'mmdb-lib';
import { nullIfMissing } from '../../disk.ts';
import { withTimeLimit } from '../time-limit.ts';

export const countryFile = 'GEOIP.metadb';

/** Covers both common record layouts: a flat code, or a nested country object. */
interface CountryRecord {
  country_code?: string;
  country?: { iso_code?: string };
}

/** Time for reading one record, in milliseconds. Its references to others can multiply without end. */
const timeLimit = 1000;

export class Countries {
  #reader: Reader<never> | null = null;
  /** The countries of the records that have been read: a few hundred, to which millions of addresses lead. */
  readonly #known = new Map<number, string | null>();
  readonly #warn: (problem: string) => void;

  constructor(warn: (problem: string) => void) {
    this.#warn = warn;
  }

  async open(path: string): Promise<void> {
    const content = await nullIfMissing(readFile(path));
    this.#reader = null;
    this.#known.clear();
    if (content) this.#reader = readCountries(content);
  }

  get isOpen(): boolean {
    return this.#reader !== null;
  }

  /** Returns null for an unknown address. After a record that cannot be read, all addresses are unknown. */
  of(address: string): string | null {
    try {
      // A private method, because the public ones read the record each time, and each read needs a time limit.
      const [record] = this.#reader?.['findAddressInTree'](address) ?? [null];
      if (record === null) return null;
      if (!this.#known.has(record)) this.#known.set(record, this.#read(address));
      return this.#known.get(record)!;
    } catch (error) {
      this.#reader = null;
      this.#warn((error as Error).message);
      return null;
    }
  }

  #read(address: string): string | null {
    const read = () => this.#reader!.get(address) as CountryRecord | null;
    const found = withTimeLimit(timeLimit, read, () => `the record of ${address} takes too long`);
    const code: unknown = found?.country_code ?? found?.country?.iso_code;
    return typeof code === 'string' ? code : null;
  }
}

/** Throws if this is no country database, or if some addresses cannot be looked up in it. */
export function readCountries(content: Buffer): Reader<never> {
  const read = () => {
    const reader = new Reader<never>(content);
    for (let start = 0; start < 256; start++) reader.get(`${start}.1.1.1`);
    return reader;
  };
  try {
    return withTimeLimit(5 * timeLimit, read, () => '');
  } catch {
    throw new Error('not a country database');
  }
}
