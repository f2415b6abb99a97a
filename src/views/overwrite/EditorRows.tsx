/** Editor rows: a label with a text input, a number input, a switch, or a value that is picked on another page. */
import forwardIcon from '@material-design-icons/svg/filled/arrow_forward_ios.svg?raw';
import { useState, type HTMLAttributes, type KeyboardEvent, type ReactNode } from 'react';
import { InfoMessageButton } from '../../widgets/card/InfoHeader.tsx';
import { Switch } from '../../widgets/control/Switch.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { DecorationListItem } from '../../widgets/list/DecorationListItem.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import css from './EditorRows.module.css';

/** A control with its label. */
function ControlRow({ label, children }: { label: string; children: ReactNode }) {
  // The label element wraps the control, which ties them together without an id: a click on the
  // text reaches the input, and the text becomes its accessible name.
  return (
    <DecorationListItem
      minPadding={0}
      title={
        <label className={css.row}>
          <span className={css.label}>{label}</span>
          {children}
        </label>
      }
    />
  );
}

/**
 * The value belongs to the parent: the input shows what it is given, and an edit is only visible
 * once onChanged has led to a new value.
 */
interface TextRowProps {
  label: string;
  value: string;
  hint: string;
  inputMode?: HTMLAttributes<HTMLInputElement>['inputMode'];
  onChanged: (text: string) => void;
  onSubmitted?: (() => void) | undefined;
}

export function TextRow({ label, value, hint, inputMode, onChanged, onSubmitted }: TextRowProps) {
  const submit = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the suggested characters and must not
    // submit. Without onSubmitted, the key keeps its default behaviour.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !onSubmitted) return;
    event.preventDefault(); // or the same key press would reach the validation error dialog
    onSubmitted();
  };
  return (
    <ControlRow label={label}>
      <input
        className={css.input}
        inputMode={inputMode}
        placeholder={hint}
        value={value}
        onChange={(event) => onChanged(event.currentTarget.value)}
        onKeyDown={submit}
      />
    </ControlRow>
  );
}

/**
 * Null stands for "no number", which keeps an empty field distinct from 0.
 */
interface NumberRowProps extends Pick<TextRowProps, 'label' | 'hint'> {
  value: number | null;
  onChanged: (value: number | null) => void;
}

/** Accepts digits only. An empty field reports null. */
export function NumberRow({ value, onChanged, ...row }: NumberRowProps) {
  // The typed text has its own state, seeded once from the value. That lets the field keep "007"
  // while it reports 7; text derived from the number would lose the zeros during typing.
  const [text, setText] = useState(value === null ? '' : String(value));
  const change = (typed: string) => {
    // Drops signs, points and spaces too, so a pasted "-1.5" becomes "15".
    const digits = typed.replaceAll(/\D/g, '');
    const number = Number(digits);
    setText(digits);
    // The check for an empty string is needed because Number('') is 0. Beyond 9007199254740991 a
    // number is no longer exact, so null is reported while the digits stay in the field.
    onChanged(digits !== '' && Number.isSafeInteger(number) ? number : null);
  };
  return <TextRow {...row} inputMode="numeric" value={text} onChanged={change} />;
}

interface SwitchRowProps {
  label: string;
  value: boolean;
  onChanged: (value: boolean) => void;
}

export function SwitchRow({ label, value, onChanged }: SwitchRowProps) {
  return (
    <ControlRow label={label}>
      <Switch value={value} onChanged={onChanged} />
    </ControlRow>
  );
}

/**
 * The row only displays its value; picking a new one is left to whatever onPressed opens.
 */
interface ChoiceRowProps {
  label: string;
  /** A string is truncated if it is too long. */
  value: ReactNode;
  /** Validation error. */
  problem?: string | undefined;
  onPressed: () => void;
}

/**
 * Does not use ControlRow, because the whole row is pressed and there is no control to label. The
 * problem is compared with undefined, so even an empty message marks the row as invalid.
 */
export function ChoiceRow({ label, value, problem, onPressed }: ChoiceRowProps) {
  return (
    <DecorationListItem
      minPadding={0}
      isInvalid={problem !== undefined}
      onPressed={onPressed}
      title={
        <span className={css.row} data-invalid={problem !== undefined || undefined}>
          <span className={css.label}>{label}</span>
          {problem !== undefined && <InfoMessageButton message={problem} />}
          <span className={css.value}>
            {typeof value === 'string' ? <TooltipText>{value}</TooltipText> : value}
          </span>
          <Icon svg={forwardIcon} size={16} />
        </span>
      }
    />
  );
}
