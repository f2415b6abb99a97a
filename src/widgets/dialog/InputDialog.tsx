/** Dialogs that prompt for a string or a key-value pair. They stay open until the input is valid. */
import { useState } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { Button } from '../control/Button.tsx';
import { TextField } from '../control/TextField.tsx';
import { CommonDialog } from './CommonDialog.tsx';
import css from './InputDialog.module.css';

/** Returns an error message, or undefined if the text is valid. */
export type Validator = (text: string) => string | undefined;

export interface InputDialogProps {
  title: string;
  /**
   * Only the initial text. A later change of this prop doesn't replace what the user has typed.
   */
  value: string;
  label?: string | undefined;
  hint?: string | undefined;
  suffix?: string | undefined;
  /** The default value, which the "Reset" button submits. */
  resetValue?: string | undefined;
  /**
   * Runs on every render with the current text, so it must be quick and free of side effects.
   */
  validator?: Validator | undefined;
  /** Validates on blur instead of while typing. */
  validatesWhenLeft?: boolean | undefined;
  /**
   * Limits typing and turns on the counter below the field. Both count UTF-16 units, so an emoji
   * can take two or more.
   */
  maxLength?: number | undefined;
}

/**
 * Keeps a draft of the text and closes with it only once the validator has no message. An error
 * blocks submitting even while it is hidden; isChecked merely decides whether the user sees it.
 * Cancelling closes without a value, so the caller gets undefined, whereas an empty but valid text
 * is returned as ''.
 */
export function InputDialog(props: InputDialogProps) {
  const { title, value, label, hint, suffix, resetValue, validator, validatesWhenLeft, maxLength } = props;
  const texts = useAppLocalizations();
  const close = useClose();
  const [text, setText] = useState(value);
  const [isChecked, setIsChecked] = useState(false);
  // Derived on each render instead of stored, so it can't lag behind the text.
  const error = validator?.(text);
  // Pressing Enter and pressing the submit button both end here. A failed attempt reveals the
  // error and leaves the dialog open.
  const submit = () => (error ? setIsChecked(true) : close(text));
  // Reset takes the place of Cancel while the text differs from the default. With a resetValue of
  // '7890', the text '7890' gives Cancel and '7890x' gives Reset. Reset closes with the default at
  // once, without validating it.
  const canReset = resetValue !== undefined && text !== resetValue;
  return (
    <CommonDialog
      title={title}
      actions={
        <>
          {canReset ? (
            <Button onPressed={() => close(resetValue)}>{texts.reset}</Button>
          ) : (
            <Button onPressed={() => close()}>{texts.cancel}</Button>
          )}
          <Button onPressed={submit}>{texts.submit}</Button>
        </>
      }
    >
      <div className={css.fields}>
        <TextField
          label={label}
          name={title}
          hint={hint}
          suffix={suffix}
          value={text}
          error={isChecked ? error : undefined}
          maxLength={maxLength}
          maxLines={5}
          type="url"
          isAutofocused
          onChanged={(next) => {
            setText(next);
            // Shows errors from the first change on or, with validatesWhenLeft, hides a shown
            // error again until the next blur or submit.
            setIsChecked(!validatesWhenLeft);
          }}
          onLeft={() => setIsChecked(isChecked || (!!validatesWhenLeft && text !== value))}
          onSubmitted={submit}
        />
      </div>
    </CommonDialog>
  );
}

export interface Field {
  label: string;
  value: string;
  validator?: Validator | undefined;
}

/**
 * What the dialog returns: both texts exactly as typed, without trimming.
 */
export interface Entry {
  /** Empty when only a value was asked for. */
  key: string;
  value: string;
}

/**
 * Leaving out keyField turns the dialog into a prompt for a single value.
 */
export interface AddDialogProps {
  title: string;
  keyField?: Field | undefined;
  valueField: Field;
}

/**
 * Keeps one draft per field and closes with both when neither has an error. Unlike InputDialog, it
 * rejects empty text even without a validator.
 */
export function AddDialog({ title, keyField, valueField }: AddDialogProps) {
  const texts = useAppLocalizations();
  const close = useClose();
  const [key, setKey] = useState(keyField?.value ?? '');
  const [value, setValue] = useState(valueField.value);
  // Errors exist from the start for empty fields, but each is shown only after its own field was
  // edited or a submit failed.
  const [touched, setTouched] = useState({ key: false, value: false });
  // The validator's message comes first. If it has none, empty text still gets the general "empty"
  // message, so a validator can't make a field optional.
  const check = (field: Field, text: string, name: string) =>
    field.validator?.(text) ?? (text ? undefined : texts.emptyTip(name));
  // Stays undefined without a keyField, so a missing key never blocks submitting.
  const keyError = keyField && check(keyField, key, texts.key);
  const valueError = check(valueField, value, texts.value);
  // A failed submit marks both fields, so an error in a field the user hasn't edited also becomes
  // visible.
  const submit = () =>
    keyError || valueError ? setTouched({ key: true, value: true }) : close({ key, value });
  return (
    <CommonDialog title={title} actions={<Button onPressed={submit}>{texts.confirm}</Button>}>
      <div className={css.fields}>
        {keyField && (
          <TextField
            label={keyField.label}
            value={key}
            error={touched.key ? keyError : undefined}
            maxLines={3}
            isAutofocused
            onChanged={(next) => {
              setKey(next);
              setTouched({ ...touched, key: true });
            }}
            onSubmitted={submit}
          />
        )}
        <TextField
          label={valueField.label}
          value={value}
          error={touched.value ? valueError : undefined}
          maxLines={3}
          isAutofocused={!keyField}
          onChanged={(next) => {
            setValue(next);
            setTouched({ ...touched, value: true });
          }}
          onSubmitted={submit}
        />
      </div>
    </CommonDialog>
  );
}

/** Returns a function that closes the enclosing dialog with a result. */
export function useClose() {
  // The route is read while rendering, as hooks require, so the returned function can be called
  // later from event handlers.
  const route = useRoute();
  // Calling it without a value gives the opener undefined, the same result as a dismissal. Outside
  // a route it does nothing.
  return (value?: unknown) => route?.close(value);
}
