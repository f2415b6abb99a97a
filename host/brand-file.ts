/** Reads a brand's settings. The page starts with any values, so mistakes are reported here. */
import { readFileSync } from 'node:fs';
import { parseEnv } from 'node:util';
import type { BrandValues } from '../bridge/contract.ts';
import { StartError } from './start-error.ts';

/**
 * `description` completes the sentence "NAME must be …". `accepts` is declared without `this`
 * because it is called detached from its object.
 */
interface Format {
  accepts(this: void, value: string): boolean;
  description: string;
}

const format = (pattern: RegExp, description: string): Format => ({
  accepts: (value) => pattern.test(value),
  description,
});

/**
 * Matches every string, so its description is never shown.
 */
const anything = format(/^/, '');
/**
 * The empty alternative accepts a setting that is left blank, as the final ? does in `url`.
 */
const flag = format(/^(true|false|)$/, 'true or false');
const url = format(/^(https?:\/\/[^\s/]\S*)?$/i, 'a URL that begins with https:// or http://');
/**
 * An empty entry passes `url`, so blank values and a comma at the end are fine.
 */
const urls: Format = {
  accepts: (value) => value.split(',').every((each) => url.accepts(each.trim())),
  description: 'URLs that begin with https:// or http://, separated by commas',
};
/**
 * Takes six or eight hex digits. Unlike the other optional settings, a blank value gives a
 * warning.
 */
const color = format(
  /^(#|0x)?([\da-f]{6}|[\da-f]{8})$/i,
  'RRGGBB or AARRGGBB, in quotes if a # stands before it',
);
const key = '32 bytes in base64, as printed by `openssl rand -base64 32`';

/**
 * 32 bytes make 43 base64 characters and one "=". Only `SUBSCRIPTION_KEY` may also be blank.
 */
const formats: Readonly<Record<string, Format>> = {
  SHELL_ENABLED: flag,
  BRAND_NAME: anything,
  BRAND_COLOR: color,
  FLAVOR_ID: anything,
  API_URL: url,
  SUBSCRIPTION_URL: url,
  BOOTSTRAP_URLS: urls,
  BOOTSTRAP_KEY: format(/^[a-z\d+/]{43}=$/i, `${key}, or nobody can sign in`),
  SUBSCRIPTION_KEY: format(/^([a-z\d+/]{43}=)?$/i, key),
  WEBSITE_URL: url,
  CRISP_WEBSITE_ID: anything,
  SENTRY_DSN: format(/^(https?:\/\/\w+(:\w*)?@\S+\/\d+)?$/, 'a DSN, as in https://KEY@reports.example/1'),
  SDK_LOGGING: flag,
  TERMS_URL: url,
  PRIVACY_URL: url,
  COMPANY_REGION: anything,
  COMPANY_NAME: anything,
  SUPPORT_EMAIL: anything,
};

/**
 * Throws for an unreadable file or a bad `FLAVOR_ID`. Other mistakes only add warnings, and
 * `brand` is returned with the values as read.
 */
export function readBrandFile(path: string): { brand: BrandValues; warnings: string[] } {
  let brand: Record<string, string>;
  try {
    // Some versions of Node misread the last line, so an empty comment follows it.
    brand = parseEnv(`${readFileSync(path, 'utf8')}\n#`) as Record<string, string>;
  } catch (error) {
    const reason = (error as NodeJS.ErrnoException).code ?? String(error);
    throw new StartError(`The brand file ${path} cannot be read (${reason}).`);
  }
  // It becomes part of folder names.
  if (!/^[\w-]*$/.test(brand.FLAVOR_ID ?? ''))
    throw new StartError(`FLAVOR_ID in ${path} may hold only letters, digits, "_" and "-".`);
  // The blank key makes a missing `BOOTSTRAP_KEY` give a warning; one from the file replaces it.
  // `flatMap` adds a string as one warning and drops an empty array.
  const warnings = Object.entries({ BOOTSTRAP_KEY: '', ...brand }).flatMap(([name, value]) => {
    // Checks own properties only, so a setting called "toString" counts as unknown.
    if (!Object.hasOwn(formats, name)) return `${path}: there is no setting ${JSON.stringify(name)}`;
    const { accepts, description } = formats[name]!;
    return accepts(value.trim()) ? [] : `${path}: ${name} must be ${description}`;
  });
  return { brand, warnings };
}
