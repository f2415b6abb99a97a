/** The form behind registration and password reset: an address, the code that is mailed to it, and a new password. */
import { useAtomValue, useStore } from 'jotai';
import { useRef, useState } from 'react';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { emailSuffixesProvider } from '../../panel/account-data.ts';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { useCountdown } from '../../widgets/guards.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbSelect } from '../../widgets/XbSelect.tsx';
import { PasswordField, useFormError, XbSheetScaffold } from './form-parts.tsx';
import css from './EmailCodeForm.module.css';

const minPasswordLength = 8;
const codeLength = 6;

export interface EmailCodeEntries {
  email: string;
  code: string;
  password: string;
}

interface EmailCodeFormProps {
  title: string;
  subtitle?: string;
  passwordLabel: string;
  /** Gets complete entries. Resolves with the error to show, or with null. */
  onSubmit: (entries: EmailCodeEntries) => Promise<string | null>;
}

export function EmailCodeForm({ passwordLabel, onSubmit, ...heading }: EmailCodeFormProps) {
  const address = useEmailAddress();
  const [code, setCode] = useState('');
  const [password, setPassword] = useState('');
  const { error, showError } = useFormError();

  async function submit() {
    const { email } = address;
    if (!email || !code || !password) return showError(`请完整填写邮箱、验证码和${passwordLabel}`);
    if (password.length < minPasswordLength) return showError('密码至少需要 8 位');
    if (code.length < codeLength || /\D/.test(code)) return showError('验证码错误或已过期');
    showError(null);
    showError(await onSubmit({ email, code, password }));
  }

  return (
    <XbSheetScaffold {...heading} error={error} submitLabel={heading.title} onSubmit={submit}>
      <XbEmailAccountField {...address} />
      <XbVerifyCodeField email={address.email} code={code} onChanged={setCode} onError={showError} />
      <PasswordField
        label={passwordLabel}
        value={password}
        onChanged={setPassword}
        autoComplete="new-password"
      />
    </XbSheetScaffold>
  );
}

/**
 * If the panel allows only some domains, the user types the part before the "@" and picks the rest. A complete address
 * is used as typed: an older account may have another domain.
 */
function useEmailAddress() {
  const suffixes = useAtomValue(emailSuffixesProvider);
  const [typed, setTyped] = useState('');
  const [picked, setSuffix] = useState<string>();
  const account = typed.trim();
  const isComplete = account.includes('@');
  const suffix = isComplete ? undefined : (suffixes.find((allowed) => allowed === picked) ?? suffixes[0]);
  const composed = account && suffix !== undefined ? `${account}@${suffix}` : account;
  return { email: composed.includes('@') ? composed : null, typed, setTyped, suffixes, suffix, setSuffix };
}

function XbEmailAccountField(address: ReturnType<typeof useEmailAddress>) {
  const { typed, setTyped, suffixes, suffix, setSuffix } = address;
  return (
    <div className={css.row}>
      <TextField label="邮箱账号" type="email" autoComplete="off" value={typed} onChanged={setTyped} />
      {suffix !== undefined && (
        <XbSelect
          name="邮箱后缀"
          options={suffixes}
          value={suffix}
          onChanged={setSuffix}
          textOf={(option) => `@${option}`}
        />
      )}
    </div>
  );
}

interface XbVerifyCodeFieldProps {
  /** Null while the address is incomplete. */
  email: string | null;
  code: string;
  onChanged: (code: string) => void;
  onError: (text: string) => void;
}

function XbVerifyCodeField({ email, code, onChanged, onError }: XbVerifyCodeFieldProps) {
  const store = useStore();
  const row = useRef<HTMLDivElement>(null);
  const cooldown = useCountdown();

  async function requestCode() {
    if (!email) return onError('请先填写邮箱账号');
    // The button is about to be disabled, which would drop the focus.
    row.current!.querySelector('input')!.focus();
    cooldown.start();
    const result = await store.get(xboardServiceProvider).sendEmailVerifyCode(email);
    if (result.ok) return;
    cooldown.cancel();
    onError(xbErrorMessage(result.error, '发送失败，请重试'));
  }

  return (
    <div ref={row} className={css.row}>
      <TextField
        label="验证码"
        inputMode="numeric"
        autoComplete="one-time-code"
        value={code}
        // A code copied from the mail often contains spaces.
        onChanged={(text) => onChanged(text.replaceAll(/\s/g, '').slice(0, codeLength))}
      />
      <XbButton
        type="outlined"
        className={css.send}
        onPressed={cooldown.seconds > 0 ? undefined : requestCode}
      >
        {cooldown.seconds > 0 ? `${cooldown.seconds}s` : '获取验证码'}
      </XbButton>
    </div>
  );
}
