/** A tinted card that asks the user to do one thing. */
import { Icon } from '../../../widgets/Icon.tsx';
import css from './cards.module.css';

interface HomeBannerProps {
  /**
   * A CSS colour, handed to the stylesheet as the custom property --tint.
   */
  tint: string;
  icon: string;
  title: string;
  subtitle: string;
  /**
   * Text of the pill. The whole card is one button, so the pill has no handler of its own.
   */
  action: string;
  /** Only as wide as its content. */
  isCompact: boolean;
  onPressed: () => void;
}

/**
 * React would write false as data-compact="false", which a selector for the bare attribute still
 * matches; undefined leaves the attribute out.
 */
export function HomeBanner({ tint, icon, title, subtitle, action, isCompact, onPressed }: HomeBannerProps) {
  return (
    <button
      type="button"
      className={css.row}
      style={{ '--tint': tint }}
      data-tinted
      data-compact={isCompact || undefined}
      onClick={onPressed}
    >
      <span className={css.square}>
        <Icon svg={icon} />
      </span>
      <span className={css.texts}>
        <span className={css.title}>{title}</span>
        <span className={css.subtitle}>{subtitle}</span>
      </span>
      <span className={css.pill}>{action}</span>
    </button>
  );
}
