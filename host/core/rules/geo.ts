/** Which country an address belongs to. */
import { readFile } from 'node:fs/promises';
import { Reader } from 'mmdb-lib';
import { orNothing } from '../../disk.ts';

export const countryFile = 'GEOIP.metadb';

/** Both usual forms of a record: one key, or a country with its languages. */
interface CountryRecord {
  country_code?: string;
  country?: { iso_code?: string };
}

export class Countries {
  #reader: Reader<never> | null = null;

  async open(path: string): Promise<void> {
    const content = await orNothing(readFile(path));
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
    throw new Error('this is no database of countries');
  }
}
