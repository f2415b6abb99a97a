/** The main button of a panel page: at full width, or in a bar at the bottom. */
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { XbButton } from './XbButton.tsx';
import css from './XbPrimaryButton.module.css';
import { XbTapGuard } from './XbTapGuard.tsx';

interface XbPrimaryButtonProps {
  label: string;
  icon: string;
  onPressed: (() => void) | undefined;
  isBusy?: boolean;
}

export function XbPrimaryButton({ label, ...button }: XbPrimaryButtonProps) {
  return (
    <XbTapGuard>
      <XbButton {...button} isWide className={css.primary}>
        {label}
      </XbButton>
    </XbTapGuard>
  );
}

interface XbBottomActionBarProps extends XbPrimaryButtonProps {
  /** Adds a button that closes the page. */
  secondaryLabel?: string;
}

export function XbBottomActionBar({ secondaryLabel, ...primary }: XbBottomActionBarProps) {
  const route = useRoute();
  return (
    <div className={css.bar}>
      {secondaryLabel && (
        <XbButton type="outlined" onPressed={() => route?.close()}>
          {secondaryLabel}
        </XbButton>
      )}
      <div className={css.main}>
        <XbPrimaryButton {...primary} />
      </div>
    </div>
  );
}
