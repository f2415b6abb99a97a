/** The registration form. A new account is signed in at once. */
import { useStore } from 'jotai';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { authStateNotifierProvider } from '../../session/session.ts';
import { EmailCodeForm, type EmailCodeEntries } from './EmailCodeForm.tsx';

export function RegisterSheet() {
  const store = useStore();
  const route = useRoute();
  async function register({ email, code, password }: EmailCodeEntries) {
    // The code comes last here, while forgotPassword takes it second. All three are strings, so
    // the type checker would not notice a swap.
    const outcome = await store.get(authStateNotifierProvider).register(email, password, code);
    if (outcome.$kind === 'signedIn') route?.close();
    // Any outcome other than a failure gives null, which clears the error line of the form.
    return outcome.$kind === 'failed' ? outcome.message : null;
  }
  return <EmailCodeForm title="注册" passwordLabel="密码" onSubmit={register} />;
}
