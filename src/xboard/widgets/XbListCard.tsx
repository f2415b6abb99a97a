/** Rows in one card: rows to tap, rows of label and value, and the icon badge in front of a row. */
import chevron from '@material-design-icons/svg/filled/chevron_right.svg?raw';
import type { ReactNode } from 'react';
import { Pressable } from '../../widgets/card/Pressable.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { XbCard } from './XbCard.tsx';
import css from './XbListCard.module.css';

/** Draws a divider between every two children. */
export function XbListCard({ children }: { children: ReactNode }) {
  return <XbCard className={css.list}>{children}</XbCard>;
}

interface XbListRowProps {
  icon: string;
  title: string;
  subtitle?: string | undefined;
  /** A string is shown as muted text. */
  trailing?: ReactNode;
  /** Shown when there is no `trailing`; by default, if the row can be pressed. */
  showChevron?: boolean | undefined;
  onPressed?: (() => void) | undefined;
  isDestructive?: boolean | undefined;
  isLarge?: boolean | undefined;
}

export function XbListRow({ icon, title, subtitle, trailing, onPressed, ...look }: XbListRowProps) {
  const { showChevron = onPressed !== undefined, isDestructive, isLarge } = look;
  const badge = isLarge ? { size: 38, radius: 11, iconSize: 19 } : { size: 32, radius: 8, iconSize: 17 };
  const end = trailing || (showChevron && <Icon svg={chevron} size={20} />);
  return (
    <div className={css.row} data-large={isLarge || undefined} data-destructive={isDestructive || undefined}>
      <Pressable onPressed={onPressed}>
        <XbIconBadge icon={icon} {...badge} background="var(--xb-fill)" color="currentcolor" />
        <div className={css.texts}>
          <div className={css.title}>{title}</div>
          {subtitle && <div className={css.subtitle}>{subtitle}</div>}
        </div>
        {end && <div className={css.trailing}>{end}</div>}
      </Pressable>
    </div>
  );
}

interface XbKeyValueRowProps {
  label: string;
  value: string;
  /** For the total. */
  isEmphasized?: boolean;
  /** A CSS colour. */
  valueColor?: string | undefined;
}

export function XbKeyValueRow({ label, value, isEmphasized, valueColor }: XbKeyValueRowProps) {
  return (
    <div className={css.pair} data-emphasized={isEmphasized || undefined}>
      <span className={css.label}>{label}</span>
      <span className={css.value} style={{ color: valueColor }}>
        {value}
      </span>
    </div>
  );
}

interface XbIconBadgeProps {
  icon: string;
  size: number;
  radius: number;
  iconSize: number;
  /** The icon's CSS colour; the brand colour by default. */
  color?: string;
  /** A CSS colour or gradient; by default the icon's colour at 12 %. */
  background?: string;
}

export function XbIconBadge({ icon, size, radius, iconSize, color, background }: XbIconBadgeProps) {
  return (
    <span
      className={css.badge}
      style={{ width: size, height: size, borderRadius: radius, color, background }}
    >
      <Icon svg={icon} size={iconSize} />
    </span>
  );
}
