/** The form that sets a new password. It does not sign in. */
import { useStore } from 'jotai';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { showXbSnackBar } from '../../widgets/XbCenterToast.tsx';
import { EmailCodeForm, type EmailCodeEntries } from './EmailCodeForm.tsx';

/**
 * The address, code and password reach reset only after EmailCodeForm has checked that they are
 * filled in and long enough, so nothing is checked again here.
 */
export function ForgotPwdSheet() {
  const store = useStore();
  const route = useRoute();
  async function reset({ email, code, password }: EmailCodeEntries) {
    const result = await store.get(xboardServiceProvider).forgotPassword(email, code, password);
    // A returned text appears as the alert of EmailCodeForm, and the sheet stays open with the
    // entries in place for another try.
    if (!result.ok) return xbErrorMessage(result.error, '重置失败，请重试');
    // The user may have closed the sheet while the request ran; the password is then changed all
    // the same, but without a message.
    if (route?.isOpen) showXbSnackBar('密码已重置，请用新密码登录');
    route?.close();
    return null;
  }
  return (
    <EmailCodeForm
      title="重置密码"
      subtitle="通过注册邮箱验证身份并设置新密码"
      passwordLabel="新密码"
      onSubmit={reset}
    />
  );
}
