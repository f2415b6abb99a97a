/** What is shown in place of data: an explanation with up to two buttons, or a failure with a retry button. */
import cloudOff from '@material-design-icons/svg/round/cloud_off.svg?raw';
import refresh from '@material-design-icons/svg/round/refresh.svg?raw';
import { Icon } from '../../widgets/Icon.tsx';
import { XbButton } from './XbButton.tsx';
import { XbIconBadge } from './XbListCard.tsx';
import css from './XbEmptyState.module.css';

interface EmptyStateAction {
  label: string;
  icon?: string | undefined;
  onPressed: (() => void) | undefined;
}

interface XbEmptyStateProps {
  icon: string;
  title: string;
  message: string;
  /** Shows the icon in red. */
  isError?: boolean;
  action?: EmptyStateAction | undefined;
  /** Shown only below an `action`. Its default icon is the refresh icon. */
  secondary?: EmptyStateAction | undefined;
}

export function XbEmptyState({ icon, title, message, isError, action, secondary }: XbEmptyStateProps) {
  const tone = isError ? { color: 'var(--xb-red)' } : { background: 'var(--xb-fill)' };
  return (
    <div className={css.area}>
      <div className={css.empty}>
        <XbIconBadge icon={icon} size={80} radius={26} iconSize={36} {...tone} />
        <h2>{title}</h2>
        <p>{message}</p>
        {action && (
          <div className={css.buttons}>
            <XbButton icon={action.icon} onPressed={action.onPressed}>
              {action.label}
            </XbButton>
            {secondary && (
              <XbButton type="outlined" icon={secondary.icon ?? refresh} onPressed={secondary.onPressed}>
                {secondary.label}
              </XbButton>
            )}
          </div>
        )}
      </div>
    </div>
  );
}

export function XbErrorRetry({ message, onRetry }: { message: string; onRetry: () => void }) {
  return (
    <div className={css.area}>
      <div className={css.failure}>
        <Icon svg={cloudOff} size={40} />
        <p role="alert">{message}</p>
        <XbButton type="outlined" icon={refresh} onPressed={onRetry}>
          重试
        </XbButton>
      </div>
    </div>
  );
}
