/** The geo databases of the core. */
import type { GeoXUrl } from './core-settings.ts';

export interface GeoItem {
  /** The core's name for it. */
  readonly label: string;
  /** The setting that holds its download URL. */
  readonly key: Exclude<keyof GeoXUrl, '$kind'>;
  readonly fileName: string;
}

export const geoItems: readonly GeoItem[] = [
  { label: 'GEOIP', key: 'geoip', fileName: 'GEOIP.dat' },
  { label: 'GEOSITE', key: 'geosite', fileName: 'GEOSITE.dat' },
  { label: 'MMDB', key: 'mmdb', fileName: 'GEOIP.metadb' },
  { label: 'ASN', key: 'asn', fileName: 'ASN.mmdb' },
];
