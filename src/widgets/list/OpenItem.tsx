/** Settings rows that open something: a page that expands from the row, an options dialog or an input dialog. */
import { useRef, type ReactNode } from 'react';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { useDialogs } from '../dialog/dialogs.tsx';
import type { InputDialogProps } from '../dialog/InputDialog.tsx';
import type { OptionsDialogProps } from '../dialog/OptionsDialog.tsx';
import { ListItem, type RowProps } from './ListItem.tsx';

interface OpenItemProps<T> extends RowProps {
  trailing?: ReactNode;
  page: ReactNode;
  /** Called with the page's result, if any. */
  onClosed?: (value: T | undefined) => void;
}

export function OpenItem<T>({ page, onClosed, ...row }: OpenItemProps<T>) {
  const show = useShow();
  const origin = useRef<HTMLDivElement>(null);
  const open = async () => {
    const value = await show<T>({ surface: 'page', content: page, origin: origin.current });
    onClosed?.(value);
  };
  return <ListItem {...row} ref={origin} onPressed={() => void open()} />;
}

interface OptionsItemProps<T> extends RowProps {
  trailing?: ReactNode;
  dialog: OptionsDialogProps<T>;
  /** Not called when the dialog was dismissed. */
  onChanged: (value: T) => void;
}

export function OptionsItem<T>({ dialog, onChanged, ...row }: OptionsItemProps<T>) {
  const { choose } = useDialogs();
  const open = async () => {
    const choice = await choose(dialog);
    if (choice) onChanged(choice.value);
  };
  return <ListItem {...row} onPressed={() => void open()} />;
}

interface InputItemProps extends RowProps {
  trailing?: ReactNode;
  dialog: InputDialogProps;
  /** Not called when the dialog was dismissed. */
  onChanged: (value: string) => void;
}

export function InputItem({ dialog, onChanged, ...row }: InputItemProps) {
  const { ask } = useDialogs();
  const open = async () => {
    const text = await ask(dialog);
    if (text !== undefined) onChanged(text);
  };
  return <ListItem {...row} onPressed={() => void open()} />;
}
