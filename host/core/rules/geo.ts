/** Looks up the country of an IP address. */
import { readFile } from 'node:fs/promises';
import { Reader } from 'mmdb-lib';
import { nullIfMissing } from '../../disk.ts';

export const countryFile = 'GEOIP.metadb';

/** Covers both common record layouts: a flat code, or a nested country object. */
interface CountryRecord {
  country_code?: string;
  country?: { iso_code?: string };
}

export class Countries {
  #reader: Reader<never> | null = null;

  async open(path: string): Promise<void> {
    const content = await nullIfMissing(readFile(path));
    this.#reader = content && readCountries(content);
  }

  of(address: string): string | null {
    const found = this.#reader?.get(address) as CountryRecord | null | undefined;
    return found?.country_code ?? found?.country?.iso_code ?? null;
  }
}

export function readCountries(content: Buffer): Reader<never> {
  try {
    return new Reader(content);
  } catch {
    throw new Error('not a country database');
  }
}
