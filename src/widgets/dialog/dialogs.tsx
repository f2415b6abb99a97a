/** Dialogs from inside a component. They cover the whole screen and keep the colours around the caller. */
import { useMemo, type ReactNode } from 'react';
import { useShow } from '../../navigation/NavigatorView.tsx';
import {
  AddDialog,
  InputDialog,
  type AddDialogProps,
  type Entry,
  type InputDialogProps,
} from './InputDialog.tsx';
import { OptionsDialog, type Choice, type OptionsDialogProps } from './OptionsDialog.tsx';

export function useDialogs() {
  const open = useShow();
  return useMemo(() => {
    /** Shows a dialog; `useRoute().close(value)` inside answers it. Undefined when it was dismissed. */
    const show = <T,>(content: ReactNode, { isDismissible = true } = {}) =>
      open<T>({ surface: 'dialog', content, isDismissible, isGlobal: true });
    return {
      show,
      /** Lets the user pick an option. It comes wrapped, as the option itself may be undefined. */
      choose: <T,>(props: OptionsDialogProps<T>) => show<Choice<T>>(<OptionsDialog {...props} />),
      /** Asks for a text. */
      ask: (props: InputDialogProps) => show<string>(<InputDialog {...props} />),
      /** Asks for a new or changed value of a list, or of a map when `keyField` is given. */
      askEntry: (props: AddDialogProps) => show<Entry>(<AddDialog {...props} />),
    };
  }, [open]);
}
