/** Download, upload and latency, as a small row or as large tiles. */
import pingIcon from '@material-design-icons/svg/round/network_ping.svg?raw';
import upIcon from '@material-design-icons/svg/round/north.svg?raw';
import downIcon from '@material-design-icons/svg/round/south.svg?raw';
import { useAtomValue } from 'jotai';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbTrafficAdapter } from '../core-adapters.ts';
import { displayLatency, homeLatencyProvider } from '../nodes/delay-tests.ts';
import { formatSpeed } from './card-texts.ts';
import css from './XbSpeedCard.module.css';

/**
 * Both sizes render the same three metrics. The small row leaves out the visible labels, but each
 * group keeps its label for screen readers.
 */
export function XbSpeedCard({ isGuest, isLarge }: { isGuest: boolean; isLarge?: boolean }) {
  const { down, up } = useAtomValue(XbTrafficAdapter.currentSpeed);
  const measured = useAtomValue(homeLatencyProvider);
  // A guest sees no latency even if one was measured before. The test is for null and not for
  // falsy, so a measured 0 would still go through displayLatency. The empty unit of the
  // placeholder also drops the unit's span and the space in it.
  const latency =
    isGuest || measured === null
      ? { value: '--', unit: '' }
      : { value: displayLatency(measured), unit: 'ms' };
  // formatSpeed and latency both supply value and unit, so the spreads give all three entries one
  // shape for the loop. For example, 1,250,000 bytes per second adds '10.0' and 'Mbps'.
  const metrics = [
    { label: '下载', icon: downIcon, color: 'var(--xb-primary-text)', ...formatSpeed(down) },
    { label: '上传', icon: upIcon, color: 'var(--xb-green)', ...formatSpeed(up) },
    { label: '延迟', icon: pingIcon, color: 'var(--xb-text-secondary)', ...latency },
  ];
  return (
    <div className={css.metrics} data-large={isLarge || undefined}>
      {metrics.map(({ label, icon, color, value, unit }) => (
        <div key={label} className={css.metric} role="group" aria-label={label}>
          <span className={css.icon} style={{ color }}>
            <Icon svg={icon} />
          </span>
          <span className={css.value}>
            {value}
            {unit && <span className={css.unit}> {unit}</span>}
          </span>
          {isLarge && <span className={css.label}>{label}</span>}
        </div>
      ))}
    </div>
  );
}
