/** The sign-in form, with its links to registration and password reset. */
import { useStore } from 'jotai';
import { useState } from 'react';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { xboardConfig } from '../../config.ts';
import { authStateNotifierProvider } from '../../session/session.ts';
import type { XbContent } from '../../widgets/open-route.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { showXbSheet } from '../../widgets/XbSheet.tsx';
import { PasswordField, useFormError, XbSheetScaffold } from './form-parts.tsx';

export function LoginSheet() {
  const store = useStore();
  const route = useRoute();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const { error, showError } = useFormError();

  // The session runs the attempt to its end, also if the sheet is closed meanwhile.
  async function signIn() {
    // The address is trimmed here and again for the call, so one made of spaces counts as empty.
    // The password is taken exactly as typed, because spaces may belong to it.
    if (!email.trim() || !password) return showError('请输入邮箱和密码');
    // Removes the error of the last attempt, so that it does not stay on screen while the new one
    // runs.
    showError(null);
    const outcome = await store.get(authStateNotifierProvider).signIn(email.trim(), password);
    // An outcome of another kind than these two leaves the sheet open and shows no error.
    if (outcome.$kind === 'signedIn') route?.close();
    if (outcome.$kind === 'failed') showError(outcome.message);
  }

  return (
    <XbSheetScaffold
      title={`登录 ${xboardConfig().brandName}`}
      subtitle="登录后同步你的专属节点"
      error={error}
      submitLabel="登录"
      onSubmit={signIn}
      footer={
        <>
          <FormLink label="注册账号" form={registerSheet} />
          <FormLink label="忘记密码？" form={forgotPwdSheet} />
        </>
      }
    >
      <TextField label="邮箱账号" type="email" autoComplete="email" value={email} onChanged={setEmail} />
      <PasswordField label="密码" value={password} onChanged={setPassword} autoComplete="current-password" />
    </XbSheetScaffold>
  );
}

/**
 * Functions, not elements: the module of a form is fetched when its link is pressed, and the
 * sign-in form does not wait for it.
 */
const registerSheet = () => import('./RegisterSheet.tsx').then(({ RegisterSheet }) => <RegisterSheet />);
const forgotPwdSheet = () => import('./ForgotPwdSheet.tsx').then(({ ForgotPwdSheet }) => <ForgotPwdSheet />);

/** Replaces this sheet by another form. */
function FormLink({ label, form }: { label: string; form: XbContent }) {
  const navigator = useNavigator();
  const route = useRoute();
  const open = () => {
    // Closing comes first, so that the new form takes the place of this sheet instead of lying on
    // top of it. The navigator was read during rendering, so it can still be used once this
    // component is gone.
    route?.close();
    void showXbSheet(navigator, form);
  };
  return (
    <XbButton type="text" onPressed={open}>
      {label}
    </XbButton>
  );
}
