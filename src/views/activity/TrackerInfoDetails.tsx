/** All details of a connection or request. */
import { useAppLocalizations, type AppLocalizations } from '../../l10n/localizations.ts';
import type { TrackerInfo } from '../../models/connections.ts';
import { formatLogTime } from '../../models/log.ts';
import { trafficText } from '../../models/traffic.ts';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { processText } from './tracker-texts.ts';
import css from './TrackerInfoDetails.module.css';

/**
 * The text rows come from `details`, and the proxy chains follow as a row of their own because
 * they are chips. The chips are keyed by index since a name could occur twice, and pressing them
 * has no effect here. The text rows are keyed by label, so no two labels may be equal in any
 * language.
 */
export function TrackerInfoDetails({ title, info }: { title: string; info: TrackerInfo }) {
  const texts = useAppLocalizations();
  return (
    <AdaptiveSheetScaffold title={title}>
      <dl className={css.list}>
        {details(info, texts).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
        <div>
          <dt>{texts.proxyChains}</dt>
          <dd className={css.chains}>
            {info.chains.map((chain, index) => (
              <CommonChip key={index} label={chain} onPressed={() => {}} />
            ))}
          </dd>
        </div>
      </dl>
    </AdaptiveSheetScaffold>
  );
}

/** Returns the label and value of each row. Empty rows are omitted, except those marked `isFixed`. */
function details(info: TrackerInfo, texts: AppLocalizations) {
  // `rule` and `rulePayload` share one row: the payload follows in parentheses, and an empty one
  // leaves the rule alone, as in `MATCH`.
  const { metadata, start, rule, rulePayload, upload, download } = info;
  const rows: [label: string, value: string | null, isFixed?: boolean][] = [
    [texts.creationTime, formatLogTime(start)],
    [texts.process, processText(metadata)],
    [texts.networkType, metadata.network, true],
    [texts.rule, rulePayload ? `${rule}(${rulePayload})` : rule, true],
    [texts.host, metadata.host],
    [texts.source, withPort(metadata.sourceIP, metadata.sourcePort)],
    [texts.destination, withPort(metadata.destinationIP, metadata.destinationPort)],
    [texts.upload, trafficText(upload)],
    [texts.download, trafficText(download)],
    [texts.destinationGeoIP, metadata.destinationGeoIP.join(' ')],
    [texts.destinationIPASN, metadata.destinationIPASN],
    [texts.dnsMode, metadata.dnsMode],
    [texts.specialProxy, metadata.specialProxy],
    [texts.specialRules, metadata.specialRules],
    [texts.remoteDestination, metadata.remoteDestination],
  ];
  // Tests the formatted text, not the raw value. Zero traffic therefore stays visible as `0B`,
  // while an empty GeoIP list, joined to an empty string, loses its row.
  return rows.filter(([, value, isFixed]) => value || isFixed);
}

/**
 * A port without an address gives an empty string, so that `details` drops the row: an empty
 * address with port 443 gives nothing, not `:443`. An address without a port is shown alone.
 */
const withPort = (address: string, port: string) => (address && port ? `${address}:${port}` : address);
