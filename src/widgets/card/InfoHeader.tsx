/** A card header with icon, label and actions, and an info button. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import type { ReactNode } from 'react';
import { showMessage } from '../../navigation/messages.ts';
import { IconButton } from '../control/Button.tsx';
import { Icon } from '../Icon.tsx';
import { TooltipText } from '../TooltipText.tsx';
import css from './InfoHeader.module.css';

export interface Info {
  label: string;
  icon?: string;
}

interface InfoHeaderProps {
  info: Info;
  actions?: ReactNode;
  /** Removes the bottom padding, for use inside a card. */
  isOverContent?: boolean;
}

export function InfoHeader({ info, actions, isOverContent }: InfoHeaderProps) {
  return (
    <div
      className={css.header}
      data-actions={Boolean(actions) || undefined}
      data-over-content={isOverContent || undefined}
    >
      {info.icon && <Icon svg={info.icon} size={20} />}
      <span className={css.label}>
        <TooltipText>{info.label}</TooltipText>
      </span>
      {actions && <span className={css.actions}>{actions}</span>}
    </div>
  );
}

/** Shows `message` in a dialog when pressed. */
export function InfoMessageButton({ message }: { message: string }) {
  return (
    <span className={css.info}>
      <IconButton icon={infoIcon} label={message} isCompact onPressed={() => void showMessage(message)} />
    </span>
  );
}
