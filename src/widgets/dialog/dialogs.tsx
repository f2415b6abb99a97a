/** Opens dialogs from a component. They cover the whole screen and use the caller's theme. */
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
    /** Resolves with the value passed to `useRoute().close(value)`, or undefined if the dialog was dismissed. */
    const show = <T,>(content: ReactNode, { isDismissible = true } = {}) =>
      open<T>({ surface: 'dialog', content, isDismissible, isGlobal: true });
    return {
      show,
      /** Lets the user pick an option. The result is wrapped because the option itself may be undefined. */
      choose: <T,>(props: OptionsDialogProps<T>) => show<Choice<T>>(<OptionsDialog {...props} />),
      /** Prompts for a string. */
      ask: (props: InputDialogProps) => show<string>(<InputDialog {...props} />),
      /** Prompts for a new or edited list item, or for a map entry if `keyField` is given. */
      askEntry: (props: AddDialogProps) => show<Entry>(<AddDialog {...props} />),
    };
  }, [open]);
}
