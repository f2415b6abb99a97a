/** What makes the app a brand's: its name, colour, URLs and keys. `brand.env.example` explains each value. */
import { host, perHost } from '../../bridge/client.ts';
import type { BrandValues } from '../../bridge/contract.ts';
import { defaultBrandColor } from '../theme/ready-colors.ts';
import { base64Bytes } from './util/encryption.ts';

/** How this build identifies itself to the update feed and in crash reports. */
export const buildInfo = { version: '0.0.1', versionCode: 32, abi: 'arm64-v8a' } as const;

/** The versions as the user reads them. */
export const versionTexts = { app: `v${buildInfo.version}-202610191911`, core: 'Lumvane 0.8.93' };

const placeholderUrl = 'https://panel.example';

/** Never fails: a missing or malformed value gives its default. */
export function configFrom(values: BrandValues) {
  const text = (key: string, otherwise = '') => values[key]?.trim() || otherwise;
  return {
    shellEnabled: values.SHELL_ENABLED === 'true',
    brandName: text('BRAND_NAME', 'MyClient'),
    /** 0xAARRGGBB */
    brandColor: colorOf(text('BRAND_COLOR')),
    flavorId: text('FLAVOR_ID', 'brand_a'),
    apiBaseUrl: text('API_URL', placeholderUrl),
    subscriptionBaseUrl: text('SUBSCRIPTION_URL', placeholderUrl),
    bootstrapUrls: text('BOOTSTRAP_URLS')
      .split(',')
      .map((url) => url.trim())
      .filter((url) => url !== ''),
    bootstrapKey: keyOf(text('BOOTSTRAP_KEY')),
    subscriptionKey: keyOf(text('SUBSCRIPTION_KEY')),
    websiteUrl: text('WEBSITE_URL'),
    crispWebsiteId: text('CRISP_WEBSITE_ID'),
    sentryDsn: text('SENTRY_DSN'),
    sdkLoggingEnabled: text('SDK_LOGGING', 'true') === 'true',
    termsUrl: text('TERMS_URL', `${placeholderUrl}/terms`),
    privacyUrl: text('PRIVACY_URL', `${placeholderUrl}/privacy`),
    companyRegion: text('COMPANY_REGION', 'Hong Kong'),
    companyName: text('COMPANY_NAME', 'Example Limited'),
    supportEmail: text('SUPPORT_EMAIL', 'support@panel.example'),
  };
}

export type XboardConfig = Readonly<ReturnType<typeof configFrom>>;

export const xboardConfig = perHost((): XboardConfig => configFrom(host.facts.brand ?? {}));

function colorOf(text: string): number {
  const digits = /^(?:#|0x)?([\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1];
  return digits ? parseInt(digits.padStart(8, 'f'), 16) : defaultBrandColor;
}

function keyOf(text: string): Uint8Array<ArrayBuffer> | null {
  const key = base64Bytes(text);
  return key?.length === 32 ? key : null;
}
