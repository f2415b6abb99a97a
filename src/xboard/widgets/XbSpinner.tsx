/** The spinning ring, alone or in a banner that says what it waits for. */
import css from './XbSpinner.module.css';

interface XbSpinnerProps {
  size?: number;
  strokeWidth?: number;
  /** A CSS colour; amber by default. */
  color?: string;
  /** Without it the ring is hidden from screen readers, because a text beside it says the same. */
  label?: string;
}

export function XbSpinner({ size = 14, strokeWidth = 2.2, color, label }: XbSpinnerProps) {
  const ring = { cx: size / 2, cy: size / 2, r: (size - strokeWidth) / 2 };
  return (
    <span
      className={css.spinner}
      style={{ color }}
      {...(label ? { role: 'progressbar', 'aria-label': label } : { 'aria-hidden': true })}
    >
      <svg width={size} height={size} strokeWidth={strokeWidth}>
        <circle {...ring} opacity={0.28} />
        <circle {...ring} pathLength={360} strokeDasharray="99 261" strokeLinecap="round" />
      </svg>
    </span>
  );
}

/** A large ring in the brand colour, in the middle of the space it is given. */
export function XbLoading() {
  return (
    <div className={css.loading}>
      <XbSpinner size={36} strokeWidth={4} color="var(--xb-primary-text)" label="加载中" />
    </div>
  );
}

export function XbSyncBanner({ text = '正在刷新服务，请稍候…' }: { text?: string | undefined }) {
  return (
    <div className={css.place}>
      <div className={css.banner} role="status">
        <XbSpinner />
        {text}
      </div>
    </div>
  );
}
