/** What the three account forms share: the frame with its main button, its error, and the password field. */
import errorIcon from '@material-design-icons/svg/outlined/error_outline.svg?raw';
import shownIcon from '@material-design-icons/svg/outlined/visibility.svg?raw';
import hiddenIcon from '@material-design-icons/svg/outlined/visibility_off.svg?raw';
import { useAtomValue } from 'jotai';
import { useState, type KeyboardEvent, type ReactNode } from 'react';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { IconButton } from '../../../widgets/control/Button.tsx';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { bootstrapReadyProvider } from '../../state.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import css from './form-parts.module.css';

interface FormError {
  id: string;
  text: string;
}

export function useFormError() {
  const [error, setError] = useState<FormError | null>(null);
  /** A repeated error gets a new id, and so is announced and scrolled into view again. */
  const showError = (text: string | null) => setError(text ? { id: crypto.randomUUID(), text } : null);
  return { error, showError };
}

interface XbSheetScaffoldProps {
  title: string;
  subtitle?: string;
  error: FormError | null;
  submitLabel: string;
  /** Runs on the main button and on Enter in a field: one at a time, and only once the panel can be called. */
  onSubmit: () => Promise<void>;
  footer?: ReactNode;
  children: ReactNode;
}

export function XbSheetScaffold({ title, subtitle, error, footer, ...form }: XbSheetScaffoldProps) {
  const route = useRoute();
  const isReady = useAtomValue(bootstrapReadyProvider);
  const { submitting, guardSubmit } = useSubmitGuard();
  const submit = isReady ? () => void guardSubmit(form.onSubmit) : undefined;
  const submitOnEnter = (event: KeyboardEvent) => {
    const isInField = event.target instanceof HTMLInputElement;
    if (event.key === 'Enter' && isInField && !event.nativeEvent.isComposing) submit?.();
  };
  return (
    <form className={css.form} noValidate onKeyDown={submitOnEnter}>
      <h2 id={route?.id}>{title}</h2>
      {subtitle && <p className={css.subtitle}>{subtitle}</p>}
      {error && (
        <p key={error.id} ref={reveal} className={css.error} role="alert">
          <Icon svg={errorIcon} size={18} />
          {error.text}
        </p>
      )}
      <div className={css.fields}>{form.children}</div>
      <XbButton isWide isBusy={submitting} onPressed={submit}>
        {isReady ? form.submitLabel : '准备中…'}
      </XbButton>
      {footer && <div className={css.footer}>{footer}</div>}
    </form>
  );
}

/** With the keyboard open, the top of the form may be scrolled out of view. */
function reveal(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}

interface PasswordFieldProps {
  label: string;
  value: string;
  onChanged: (value: string) => void;
  autoComplete: 'current-password' | 'new-password';
}

export function PasswordField(field: PasswordFieldProps) {
  const [isShown, setIsShown] = useState(false);
  const toggle = (
    <span className={css.toggle}>
      <IconButton
        icon={isShown ? shownIcon : hiddenIcon}
        label={isShown ? '隐藏密码' : '显示密码'}
        onPressed={() => setIsShown(!isShown)}
      />
    </span>
  );
  return <TextField {...field} type={isShown ? 'text' : 'password'} suffix={toggle} />;
}
