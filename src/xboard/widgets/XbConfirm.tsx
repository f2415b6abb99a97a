/** A dialog's row of two buttons, and the yes-or-no question. */
import type { Navigator } from '../../navigation/navigator.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { XbButton } from './XbButton.tsx';
import css from './XbConfirm.module.css';
import { showXbDialog, XbDialog } from './XbDialog.tsx';
import { XbTapGuard } from './XbTapGuard.tsx';

interface XbDialogActionsProps {
  confirmLabel: string;
  /** Without it the confirm button is disabled. */
  onConfirm: (() => void) | undefined;
  cancelLabel?: string | undefined;
  /** By default it closes the dialog without a value. */
  onCancel?: () => void;
  isDestructive?: boolean | undefined;
  /** Confirming spends no money, so the confirm button is ready sooner. */
  costsNothing?: boolean | undefined;
  /** Disables both buttons. */
  isBusy?: boolean;
}

export function XbDialogActions({ cancelLabel = '取消', isBusy, ...props }: XbDialogActionsProps) {
  const route = useRoute();
  const { confirmLabel, onConfirm, onCancel = () => route?.close(), isDestructive, costsNothing } = props;
  return (
    <div className={css.buttons} data-destructive={isDestructive || undefined}>
      <XbButton type="muted" onPressed={isBusy ? undefined : onCancel}>
        {cancelLabel}
      </XbButton>
      <XbTapGuard costsNothing={costsNothing}>
        <XbButton onPressed={onConfirm} isBusy={isBusy}>
          {confirmLabel}
        </XbButton>
      </XbTapGuard>
    </div>
  );
}

type Buttons = Pick<XbDialogActionsProps, 'confirmLabel' | 'cancelLabel' | 'isDestructive' | 'costsNothing'>;

interface Question extends Buttons {
  title: string;
  message: string;
  icon?: string;
}

/** True only if the user confirmed. */
export const showXbConfirm = async (navigator: Navigator, question: Question) =>
  (await showXbDialog<boolean>(navigator, <ConfirmDialog {...question} />)) === true;

function ConfirmDialog({ title, message, icon, ...buttons }: Question) {
  const route = useRoute();
  return (
    <XbDialog
      title={title}
      icon={icon}
      accent={buttons.isDestructive ? 'var(--xb-red)' : undefined}
      actions={<XbDialogActions {...buttons} onConfirm={() => route?.close(true)} />}
    >
      <p>{message}</p>
    </XbDialog>
  );
}
