/** The row of one connection or request. A tap shows all its details. */
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { field } from '../../common/field.ts';
import type { TrackerInfo } from '../../models/connections.ts';
import { trafficText } from '../../models/traffic.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { Pressable } from '../../widgets/card/Pressable.tsx';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { useScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { LastUpdateTimeText } from '../../widgets/status/SubscriptionInfoView.tsx';
import { PackageIcon } from '../PackageIcon.tsx';
import { destinationText, processText } from './tracker-texts.ts';
import { TrackerInfoDetails } from './TrackerInfoDetails.tsx';
import css from './TrackerInfoItem.module.css';

/**
 * `detailsTitle` is the title of the details sheet, which lets connections and requests share this
 * row. `trailing` stands beside the chains in the foot of the row.
 */
interface TrackerInfoItemProps {
  info: TrackerInfo;
  detailsTitle: string;
  /** At the end of the row. */
  trailing?: ReactNode;
}

/**
 * The row doubles as a source of filters: pressing the app icon or a chain adds its name as a
 * keyword to the surrounding page. The destination is both the visible heading and the label of
 * the pressable area, and the tests find rows by that label.
 */
export function TrackerInfoItem({ info, detailsTitle, trailing }: TrackerInfoItemProps) {
  const { metadata, chains, start, upload, download } = info;
  // The icon needs both this mode and a process name in the metadata. The value must match the
  // `on` value of the switch in `ConfigView`.
  const hasIcon = useAtomValue(field(patchBraskConfigProvider, 'findProcessMode')) === 'always';
  const scaffold = useScaffold();
  const showSheet = useShowSheet();
  // The text is trimmed so that a blank one counts as empty and its separator is left out. With
  // `app(10)` the subtitle goes on with ` · app(10) · 0B ↑ 0B ↓`, and without a process with ` ·
  // 0B ↑ 0B ↓`.
  const process = processText(metadata).trim();
  // The sheet gets the `info` of the latest render, so its figures are those at the time of the
  // press.
  const openDetails = () =>
    void showSheet(<TrackerInfoDetails title={detailsTitle} info={info} />, { isPage: true });
  return (
    <div className={css.item}>
      <Pressable label={destinationText(metadata)} onPressed={openDetails}>
        <div className={css.head}>
          {hasIcon && metadata.process && (
            <button
              type="button"
              className={css.icon}
              aria-label={metadata.process}
              onClick={() => scaffold?.addKeyword(metadata.process)}
            >
              <PackageIcon packageName={metadata.process} size={42} />
            </button>
          )}
          <div className={css.texts}>
            <p className={css.destination}>{destinationText(metadata)}</p>
            <p className={css.subtitle}>
              <LastUpdateTimeText time={start} />
              {` · ${process && `${process} · `}${trafficText(upload)} ↑ ${trafficText(download)} ↓`}
            </p>
          </div>
        </div>
        <div className={css.foot}>
          <div className={css.chains}>
            {chains.map((chain, index) => (
              <CommonChip key={index} label={chain} onPressed={() => scaffold?.addKeyword(chain)} />
            ))}
          </div>
          {trailing}
        </div>
      </Pressable>
    </div>
  );
}
