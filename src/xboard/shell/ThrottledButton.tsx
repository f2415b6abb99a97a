/** A text button for an action that takes a while and then has a cooldown. */
import { XbButton } from '../widgets/XbButton.tsx';
import css from './ThrottledButton.module.css';

interface ThrottledButtonProps {
  icon: string;
  label: string;
  /** Null unless the action is running. */
  busyLabel: string | null;
  secondsLeft: number;
  /** Also called during the cooldown, so that the caller can explain it. */
  onPressed: () => void;
}

export function ThrottledButton({ icon, label, busyLabel, secondsLeft, onPressed }: ThrottledButtonProps) {
  const isBusy = busyLabel !== null;
  return (
    <span className={css.place} data-state={isBusy ? 'busy' : secondsLeft > 0 ? 'waiting' : undefined}>
      <XbButton type="text" icon={icon} isBusy={isBusy} onPressed={onPressed}>
        {busyLabel ?? (secondsLeft > 0 ? `${label} ${secondsLeft}s` : label)}
      </XbButton>
    </span>
  );
}
