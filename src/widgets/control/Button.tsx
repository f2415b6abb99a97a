/** Text buttons and icon buttons. */
import type { AriaAttributes, ReactNode, Ref } from 'react';
import { Icon } from '../Icon.tsx';
import css from './Button.module.css';

type ButtonType = 'plain' | 'tonal' | 'filled';

type Aria = Pick<AriaAttributes, 'aria-busy' | 'aria-haspopup' | 'aria-expanded' | 'aria-pressed'>;

interface Common extends Aria {
  /** The button is disabled if omitted. */
  onPressed?: (() => void) | undefined;
  type?: ButtonType;
  isCompact?: boolean;
  /** Uses the error colours, for destructive actions. */
  isDanger?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

interface ButtonProps extends Common {
  icon?: string | undefined;
  /** Lets another widget kit restyle the button. */
  className?: string;
  children: ReactNode;
}

export function Button({ icon, className = '', children, ...props }: ButtonProps) {
  return (
    <BaseButton {...props} className={`${css.button} ${className}`}>
      {icon && <Icon svg={icon} />}
      {children}
    </BaseButton>
  );
}

interface IconButtonProps extends Common {
  icon: string;
  /** Accessible name and tooltip. */
  label: string;
}

export function IconButton({ icon, label, ...props }: IconButtonProps) {
  return (
    <BaseButton {...props} className={css.iconButton!} label={label}>
      <Icon svg={icon} />
    </BaseButton>
  );
}

type BaseProps = Common & { className: string; label?: string; children: ReactNode };

function BaseButton({ onPressed, type = 'plain', isCompact, isDanger, label, ...rest }: BaseProps) {
  return (
    <button
      type="button"
      {...rest}
      data-type={type}
      data-compact={isCompact || undefined}
      data-danger={isDanger || undefined}
      aria-label={label}
      title={label}
      // A busy button stays focusable, or pressing it by keyboard would drop the focus.
      disabled={!onPressed && !rest['aria-busy']}
      aria-disabled={(!onPressed && rest['aria-busy']) || undefined}
      onClick={onPressed}
    />
  );
}
