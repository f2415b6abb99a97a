/** The row that signs out: it asks first, and covers the screen until the account's data is removed. */
import logoutIcon from '@material-design-icons/svg/round/logout.svg?raw';
import { useAtomValue } from 'jotai';
import { useEffect } from 'react';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { authStateNotifierProvider } from '../../session/session.ts';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { showXbConfirm } from '../../widgets/XbConfirm.tsx';
import { showXbDialog } from '../../widgets/XbDialog.tsx';
import { XbListRow } from '../../widgets/XbListCard.tsx';
import { XbSpinner } from '../../widgets/XbSpinner.tsx';
import css from './SignOutRow.module.css';

export function SignOutRow({ isLarge }: { isLarge: boolean }) {
  const navigator = useNavigator();
  const session = useAtomValue(authStateNotifierProvider);
  // Runs on after the row has gone, since a guest has no such row. It therefore relies on values
  // it has already captured and not on the row's state.
  async function signOut() {
    const isConfirmed = await showXbConfirm(navigator, {
      title: '退出登录',
      message: '退出后需重新登录才能连接和管理套餐，确定退出吗？',
      confirmLabel: '退出登录',
      isDestructive: true,
      costsNothing: true,
    });
    // Cancelling ends here, before anything of the session has been touched.
    if (!isConfirmed) return;
    // Started before the dialog opens and kept as a promise, so that the dialog and the code below
    // wait for the same cleanup.
    const cleanup = session.signOut();
    // Not awaited, or the result would be looked at only after the dialog. The user cannot dismiss
    // it, so Progress has to close it.
    void showXbDialog(navigator, <Progress until={cleanup} />, { isDismissible: false });
    const result = await cleanup;
    if (!result.ok) XbCenterToast.showFailure(result.error, '退出登录失败');
  }
  return (
    <XbListRow
      icon={logoutIcon}
      title="退出登录"
      isDestructive
      showChevron={false}
      isLarge={isLarge}
      onPressed={() => void signOut()}
    />
  );
}

function Progress({ until }: { until: Promise<unknown> }) {
  const route = useRoute();
  useEffect(() => {
    const close = () => route?.close();
    // Closes on success and on rejection, since a dialog left open would block the screen. A
    // promise that has already settled still calls the handler.
    until.then(close, close);
  }, [until, route]);
  return (
    <div id={route?.id} className={css.progress}>
      <XbSpinner size={36} strokeWidth={4} color="var(--xb-primary-text)" label="正在退出登录" />
    </div>
  );
}
