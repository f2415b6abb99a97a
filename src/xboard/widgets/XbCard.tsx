/** The panel's cards, the caption above a group of them, and their grid. */
import type { ReactNode } from 'react';
import { Pressable } from '../../widgets/card/Pressable.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { XbTag } from './XbTag.tsx';
import css from './XbCard.module.css';

interface XbCardProps {
  /** Pixels, or a CSS shorthand; 16 px by default. */
  padding?: number | string;
  /** Makes the whole card a button. */
  onPressed?: (() => void) | undefined;
  /** Lays out the content; it outweighs the card's own styles. */
  className?: string | undefined;
  children: ReactNode;
}

export function XbCard({ padding, onPressed, className = '', children }: XbCardProps) {
  return (
    <div className={`${css.card} ${className}`} style={{ padding }}>
      <Pressable onPressed={onPressed}>{children}</Pressable>
    </div>
  );
}

export function XbSectionCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <XbCard>
      <h2 className={css.title}>{title}</h2>
      {children}
    </XbCard>
  );
}

export function XbGroupLabel({ text }: { text: string }) {
  return <h2 className={css.groupLabel}>{text}</h2>;
}

export function XbInfoCard({ icon, text }: { icon: string; text: string }) {
  return (
    <div className={css.info}>
      <span className={css.infoIcon}>
        <Icon svg={icon} size={21} />
      </span>
      <p>{text}</p>
    </div>
  );
}

interface XbSelectableOptionProps {
  isSelected: boolean;
  onPressed?: (() => void) | undefined;
  /** A tag on the top edge. */
  badge?: string | undefined;
  children: ReactNode;
}

export function XbSelectableOption({ isSelected, onPressed, badge, children }: XbSelectableOptionProps) {
  return (
    <button
      type="button"
      className={css.option}
      aria-pressed={isSelected}
      disabled={!onPressed}
      onClick={onPressed}
    >
      {children}
      {badge && (
        <span className={css.badge}>
          <XbTag text={badge} isSolid />
        </span>
      )}
    </button>
  );
}

/** One column, or two when it is given at least 700 px. */
export function XbCardGrid({ gap = 12, children }: { gap?: number; children: ReactNode }) {
  return (
    <div className={css.gridPlace}>
      <div className={css.grid} style={{ gap }}>
        {children}
      </div>
    </div>
  );
}
