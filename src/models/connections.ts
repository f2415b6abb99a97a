/** A connection or request that the core reports. */
import { dateTime, int, list, record, text, type Of } from '../../values/record.ts';
import { DnsMode } from './core-settings.ts';

export const Metadata = record('Metadata', {
  uid: int.or(0),
  network: text.or(''),
  sourceIP: text.or(''),
  sourcePort: text.or(''),
  destinationIP: text.or(''),
  destinationPort: text.or(''),
  host: text.or(''),
  dnsMode: DnsMode.or(null),
  process: text.or(''),
  processPath: text.or(''),
  remoteDestination: text.or(''),
  sourceGeoIP: list(text).or([]),
  destinationGeoIP: list(text).or([]),
  destinationIPASN: text.or(''),
  sourceIPASN: text.or(''),
  specialRules: text.or(''),
  specialProxy: text.or(''),
});
export type Metadata = Of<typeof Metadata>;

export const TrackerInfo = record('TrackerInfo', {
  id: text,
  /** In bytes. */
  upload: int.or(0),
  download: int.or(0),
  start: dateTime,
  metadata: Metadata,
  /** The proxy and the groups that the connection goes through. */
  chains: list(text),
  rule: text,
  rulePayload: text,
  downloadSpeed: int.or(null),
  uploadSpeed: int.or(null),
});
export type TrackerInfo = Of<typeof TrackerInfo>;

/** The connections that match the query and every keyword (a proxy or process name), in their original order. */
export function filterTrackerInfos(
  infos: readonly TrackerInfo[],
  keywords: readonly string[],
  query: string,
): TrackerInfo[] {
  const exact = query.toLowerCase();
  const wanted = exact.trim();
  return infos.filter(({ chains, metadata: { network, host, destinationIP, process } }) => {
    if (!keywords.every((keyword) => keyword === process || chains.includes(keyword))) return false;
    return (
      [network, host, process, chains.join('')].some((part) => part.toLowerCase().includes(wanted)) ||
      destinationIP.toLowerCase().includes(exact)
    );
  });
}
