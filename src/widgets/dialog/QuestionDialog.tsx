/** The dialog for one queued question or message. */
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { MessageOptions, Question, UpdatingMessage } from '../../navigation/messages.ts';
import { Button } from '../control/Button.tsx';
import { ListItem } from '../list/ListItem.tsx';
import { CommonDialog } from './CommonDialog.tsx';
import { useClose } from './InputDialog.tsx';
import css from './QuestionDialog.module.css';

/**
 * Picks the dialog by the question's kind. The buttons close it with true or false, and
 * MessageDialogs passes that result back to the queue. A dismissal gives undefined instead, so
 * whoever asked can get three different outcomes.
 */
export function QuestionDialog({ question }: { question: Question }) {
  switch (question.kind) {
    case 'message':
      return <MessageDialog {...question.options}>{question.message}</MessageDialog>;
    case 'updates':
      return <UpdatesDialog messages={question.messages} />;
    case 'disclaimer':
      return <DisclaimerDialog />;
  }
}

/**
 * Setting cancelable to false removes only the Cancel button. Whether the dialog can be dismissed
 * is decided by MessageDialogs from the question's kind. Title and button texts fall back to the
 * localized defaults one by one, so a caller may override just one of them.
 */
function MessageDialog({
  title,
  confirmText,
  cancelText,
  cancelable = true,
  children,
}: MessageOptions & { children: ReactNode }) {
  const texts = useAppLocalizations();
  const close = useClose();
  return (
    <CommonDialog
      title={title ?? texts.tip}
      actions={
        <>
          {cancelable && <Button onPressed={() => close(false)}>{cancelText ?? texts.cancel}</Button>}
          <Button onPressed={() => close(true)}>{confirmText ?? texts.confirm}</Button>
        </>
      }
    >
      <div className={css.message}>{children}</div>
    </CommonDialog>
  );
}

/**
 * Lists one row per message and offers nothing but a confirmation, so the result is true, or
 * undefined after a dismissal.
 */
function UpdatesDialog({ messages }: { messages: readonly UpdatingMessage[] }) {
  const texts = useAppLocalizations();
  const close = useClose();
  return (
    <CommonDialog title={texts.tip} actions={<Button onPressed={() => close(true)}>{texts.confirm}</Button>}>
      <ul className={css.updates}>
        {messages.map(({ label, text }, index) => (
          <li key={index}>
            <ListItem title={label} subtitle={text} />
          </li>
        ))}
      </ul>
    </CommonDialog>
  );
}

/**
 * MessageDialogs shows this kind as not dismissible, so the user has to answer with one of the two
 * buttons: false for exit, true for agree. Both must stay, as each is the only way to give its
 * answer.
 */
function DisclaimerDialog() {
  const texts = useAppLocalizations();
  const close = useClose();
  return (
    <CommonDialog
      title={texts.disclaimer}
      actions={
        <>
          <Button onPressed={() => close(false)}>{texts.exit}</Button>
          <Button onPressed={() => close(true)}>{texts.agree}</Button>
        </>
      }
    >
      {texts.disclaimerDesc}
    </CommonDialog>
  );
}
