/** The panel's buttons: the app's button in the brand's look, with a busy state. */
import type { ReactNode } from 'react';
import { Button } from '../../widgets/control/Button.tsx';
import { XbSpinner } from './XbSpinner.tsx';
import css from './XbButton.module.css';

interface XbButtonProps {
  /** `muted` is the grey button beside a filled one. */
  type?: 'filled' | 'outlined' | 'text' | 'muted';
  /** Without it the button is disabled. */
  onPressed?: (() => void) | undefined;
  icon?: string | undefined;
  /** Disables the button. A spinner replaces the icon, or the label if there is no icon. */
  isBusy?: boolean | undefined;
  /** As wide as its parent. */
  isWide?: boolean | undefined;
  /** Sets the `--button-*` variables that the style sheet lists. */
  className?: string | undefined;
  children: ReactNode;
}

export function XbButton({ type = 'filled', onPressed, icon, isBusy, children, ...look }: XbButtonProps) {
  const classes = [css.button, css[type], look.isWide && css.wide, look.className];
  const isCovered = isBusy && !icon;
  return (
    <Button
      type={type === 'filled' || type === 'muted' ? 'filled' : 'plain'}
      className={classes.filter(Boolean).join(' ')}
      icon={isBusy ? undefined : icon}
      aria-busy={isBusy || undefined}
      onPressed={isBusy ? undefined : onPressed}
    >
      {isBusy && <XbSpinner size={isCovered ? 22 : 18} color="currentcolor" />}
      <span className={css.label} data-covered={isCovered || undefined}>
        {children}
      </span>
    </Button>
  );
}
