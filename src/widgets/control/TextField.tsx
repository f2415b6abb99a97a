/** Outlined text field with label, hint, suffix, counter and validation error. */
import { useId, type HTMLInputTypeAttribute, type KeyboardEvent, type ReactNode } from 'react';
import css from './TextField.module.css';

interface TextFieldProps {
  value: string;
  /** The field is read-only if omitted. */
  onChanged?: ((value: string) => void) | undefined;
  label?: string | undefined;
  /** Accessible name, used when there is neither a label nor a hint. */
  name?: string | undefined;
  hint?: string | undefined;
  suffix?: ReactNode;
  /** Validation error. */
  error?: string | undefined;
  maxLength?: number | undefined;
  /** If greater than 1, the field grows with its text up to this many lines. */
  maxLines?: number;
  type?: HTMLInputTypeAttribute;
  /** On-screen keyboard for a single-line field, when `type` does not imply one. */
  inputMode?: 'numeric' | 'decimal';
  autoComplete?: string;
  isAutofocused?: boolean;
  onSubmitted?: (() => void) | undefined;
  /** Called on blur. */
  onLeft?: (() => void) | undefined;
}

export function TextField(props: TextFieldProps) {
  const { value, label, suffix, error, maxLength, maxLines = 1 } = props;
  const id = useId();
  const isLong = maxLines > 1;
  return (
    <div className={css.field} data-error={error ? true : undefined} style={{ '--lines': maxLines }}>
      <div className={css.box}>
        {isLong && <span className={css.measure}>{`${value} `}</span>}
        <TextControl {...props} id={id} />
        {suffix && <span className={css.suffix}>{suffix}</span>}
        {label && (
          <label className={css.label} htmlFor={id}>
            {label}
          </label>
        )}
        <fieldset className={css.outline} aria-hidden>
          {label && <legend>{label}</legend>}
        </fieldset>
      </div>
      {(error || maxLength) && (
        <div className={css.below}>
          <span id={`${id}-error`} role="alert">
            {error}
          </span>
          {maxLength && (
            <span>
              {value.length}/{maxLength}
            </span>
          )}
        </div>
      )}
    </div>
  );
}

function TextControl({ id, maxLines = 1, type = 'text', ...props }: TextFieldProps & { id: string }) {
  const { value, onChanged, label, name, hint, error, maxLength, autoComplete, isAutofocused, onSubmitted } =
    props;
  const common = {
    id,
    value,
    maxLength,
    autoComplete,
    readOnly: !onChanged,
    autoFocus: isAutofocused,
    placeholder: hint ?? ' ',
    // Otherwise the on-screen keyboard shows a newline key.
    enterKeyHint: onSubmitted && ('done' as const),
    spellCheck: false,
    'aria-label': label ? undefined : (hint ?? name),
    'aria-invalid': error ? true : undefined,
    'aria-describedby': error ? `${id}-error` : undefined,
    onBlur: props.onLeft,
    onChange({ currentTarget }: { currentTarget: { value: string } }) {
      // Where Enter submits, a line break can only come from a paste.
      onChanged?.(onSubmitted ? currentTarget.value.replaceAll(/[\r\n]+/g, '') : currentTarget.value);
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || event.nativeEvent.isComposing || !onSubmitted) return;
      event.preventDefault();
      onSubmitted();
    },
  };
  return maxLines > 1 ? (
    <textarea
      {...common}
      ref={putCaretAtEnd}
      className={css.control}
      rows={1}
      inputMode={type === 'url' ? 'url' : 'text'}
    />
  ) : (
    <input {...common} className={css.control} type={type} inputMode={props.inputMode} />
  );
}

/** By default, a textarea starts with the caret before its text. */
function putCaretAtEnd(area: HTMLTextAreaElement | null) {
  area?.setSelectionRange(area.value.length, area.value.length);
}
