/** The cards of a group in rows. Only the rows near the viewport are rendered. */
import { useAtomValue } from 'jotai';
import type { Group } from '../../models/proxies.ts';
import { proxiesColumnsProvider, proxyCardTypeProvider } from '../../providers/proxies-view.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { gap, getItemHeight } from './layout.ts';
import { ProxyCard } from './ProxyCard.tsx';
import type { DrawnPart } from './use-long-list.ts';
import css from './ProxyRows.module.css';

/** Returns the card layout from the user's settings. */
export function useCards() {
  const columns = useAtomValue(proxiesColumnsProvider);
  const type = useAtomValue(proxyCardTypeProvider);
  return { columns, type, height: getItemHeight(type, useTheme().textScale) };
}

interface ProxyRowsProps {
  group: Group;
  /** Measured from the top of the first row. */
  part: DrawnPart;
}

export function ProxyRows({ group, part }: ProxyRowsProps) {
  const { columns, type, height } = useCards();
  const stride = height + gap;
  const first = Math.max(0, Math.floor(part.from / stride));
  const end = Math.min(Math.ceil(part.to / stride), Math.ceil(group.all.length / columns));
  const rows = Array.from({ length: Math.max(0, end - first) }, (_, index) => first + index);
  return (
    <div className={css.rows} style={{ '--columns': columns, '--height': `${height}px` }}>
      {rows.map((row) => (
        <div key={row} className={css.row} style={{ top: row * stride }}>
          {group.all.slice(row * columns, (row + 1) * columns).map((proxy, column) => (
            <ProxyCard key={column} group={group} proxy={proxy} type={type} />
          ))}
        </div>
      ))}
    </div>
  );
}
