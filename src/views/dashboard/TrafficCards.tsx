/** Cards: network speed and traffic used. */
import dataIcon from '@material-design-icons/svg/filled/data_saver_off.svg?raw';
import downIcon from '@material-design-icons/svg/filled/arrow_downward.svg?raw';
import speedIcon from '@material-design-icons/svg/filled/speed.svg?raw';
import upIcon from '@material-design-icons/svg/filled/arrow_upward.svg?raw';
import { useAtomValue } from 'jotai';
import { useMemo } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Traffic, trafficShow, trafficText } from '../../models/traffic.ts';
import { totalTrafficProvider, trafficsProvider } from '../../providers/activity.ts';
import { InfoHeader } from '../../widgets/card/InfoHeader.tsx';
import { DonutChart } from '../../widgets/chart/DonutChart.tsx';
import { LineChart } from '../../widgets/chart/LineChart.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { DashboardCard } from './DashboardCard.tsx';
import css from './TrafficCards.module.css';

/** Two zero points anchor the scale at zero and give the chart a line before the first sample. */
const start = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
];
/**
 * Stands in for the latest sample while the list is still empty.
 */
const idle = Traffic();

/**
 * The chart plots upload and download added together, while the text in the header gives them
 * separately for the latest sample.
 */
export function NetworkSpeed() {
  const { list: samples } = useAtomValue(trafficsProvider);
  const texts = useAppLocalizations();
  // Samples are placed after the two fixed points, so the first one is at x = 2. An upload of 1536
  // with no download becomes { x: 2, y: 1536 }. The memo depends on the identity of the list, so a
  // new sample must come with a new array.
  const points = useMemo(
    () => [...start, ...samples.map(({ up, down }, index) => ({ x: index + start.length, y: up + down }))],
    [samples],
  );
  const { up, down } = samples.at(-1) ?? idle;
  return (
    <DashboardCard rows={2}>
      <div className={css.top}>
        <InfoHeader info={{ icon: speedIcon, label: texts.networkSpeed }} isOverContent />
        <span className={css.speed}>{`↑ ${trafficText(up)}/s   ↓ ${trafficText(down)}/s`}</span>
      </div>
      <div className={css.line}>
        <LineChart points={points} />
      </div>
    </DashboardCard>
  );
}

/**
 * Shared by the donut, the legend and the totals, so that a direction has the same color in all
 * three. The keys also define the directions that `Total` accepts.
 */
const colors = {
  up: 'color-mix(in srgb, var(--primary-container) 70%, var(--contrast))',
  down: 'color-mix(in srgb, var(--secondary-container) 80%, var(--contrast))',
};

/**
 * The extra byte goes only into the donut. With no traffic, both slices have the value 1 and take
 * half the ring each, while the totals below still show zero. After real traffic, one byte no
 * longer matters to the proportions.
 */
export function TrafficUsage() {
  const { up, down } = useAtomValue(totalTrafficProvider);
  const texts = useAppLocalizations();
  // Add one byte so that both slices are visible from the start.
  const shares = useMemo(
    () => [
      { value: up + 1, color: colors.up },
      { value: down + 1, color: colors.down },
    ],
    [up, down],
  );
  return (
    <DashboardCard rows={2} info={{ icon: dataIcon, label: texts.trafficUsage }}>
      <div className={css.usage}>
        <div className={css.shares}>
          <div className={css.donut}>
            <DonutChart data={shares} />
          </div>
          <div className={css.legend}>
            <ul>
              <li style={{ '--color': colors.up }}>{texts.upload}</li>
              <li style={{ '--color': colors.down }}>{texts.download}</li>
            </ul>
          </div>
        </div>
        <Total direction="up" bytes={up} />
        <Total direction="down" bytes={down} />
      </div>
    </DashboardCard>
  );
}

/**
 * Value and unit come apart from `trafficShow` so that the unit can have its own style. For
 * example, 5 * 1024 ** 3 bytes are shown as 5 and GB.
 */
function Total({ direction, bytes }: { direction: keyof typeof colors; bytes: number }) {
  const { value, unit } = trafficShow(bytes);
  return (
    <p className={css.total} style={{ '--color': colors[direction] }}>
      <Icon svg={direction === 'up' ? upIcon : downIcon} size={14} />
      {value}
      <span className={css.unit}>{unit}</span>
    </p>
  );
}
