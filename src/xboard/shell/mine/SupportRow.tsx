/** The row that opens the support chat, and what it says when that fails. */
import supportIcon from '@material-design-icons/svg/round/support_agent.svg?raw';
import { useStore } from 'jotai';
import type { Access } from '../../../common/atoms.ts';
import { withTimeout } from '../../../common/timing.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { success } from '../../panel/results.ts';
import { sessionRevisionProvider } from '../../state.ts';
import type { CrispChatFailure } from '../../support-chat.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbListRow } from '../../widgets/XbListCard.tsx';
import { XbSpinner } from '../../widgets/XbSpinner.tsx';

/**
 * The guard covers the whole opening, and its flag switches the title and the spinner until open
 * has ended.
 */
export function SupportRow({ isGuest, isLarge }: { isGuest: boolean; isLarge: boolean }) {
  const store = useStore();
  const { submitting: isOpening, guardSubmit } = useSubmitGuard();
  async function open() {
    const session = store.get(sessionRevisionProvider);
    // True as long as the session is the one in which the row was pressed. After a sign-out or a
    // change of account the chat must not open with the old data, nor a message appear.
    const isWanted = () => session === store.get(sessionRevisionProvider);
    // Turns whatever is thrown on the way, such as a timeout or a failed import, into one general
    // message.
    const problem = await openChat(store, isGuest, isWanted).catch(() => '客服暂时无法打开，请稍后再试');
    if (problem && isWanted()) XbCenterToast.showBrief(problem);
  }
  return (
    <XbListRow
      icon={supportIcon}
      title={isOpening ? '正在打开客服…' : '在线客服'}
      trailing={isOpening && <XbSpinner size={16} color="var(--xb-primary-text)" />}
      isLarge={isLarge}
      onPressed={() => void guardSubmit(open)}
    />
  );
}

/**
 * The type demands an entry for each failure, so a new one cannot be forgotten. Null means that
 * the user is told nothing.
 */
const failureMessages: Record<CrispChatFailure, string | null> = {
  cancelled: null,
  notConfigured: null,
  startupFailed: '客服窗口无法启动，请重新打开应用后再试',
  sessionNotReady: '客服加载失败，请检查网络后重试',
  sessionDataFailed: '客服账号资料未能同步，请稍后重新打开客服',
  resetFailed: '客服会话未能重置，请重新打开应用后再试',
};

/** Returns the message to show, if any. */
async function openChat(access: Access, isGuest: boolean, isWanted: () => boolean): Promise<string | null> {
  // A guest has no subscription to load, so the chat opens with null.
  const subscription = isGuest ? success(null) : await loadSubscription(access);
  if (!subscription.ok) return '账号资料暂时无法加载，请稍后再打开客服';
  // Imported on demand, so the chat code is not loaded until someone opens the chat.
  const { supportChatProvider } = await import('../../support-chat.ts');
  // Loading and importing take time, so the session is checked again before the chat is started.
  if (!isWanted()) return null;
  const failure = await access.get(supportChatProvider).open(subscription.value, isWanted);
  return failure && failureMessages[failure];
}

/**
 * A profile that is already there is used without a request. Otherwise it is loaded under a time
 * limit. Running out of time rejects and ends in the general message of the caller, while a result
 * that is not ok gets the message about account data.
 */
function loadSubscription({ get, set }: Access) {
  const { value } = get(userProfileProvider);
  const onTimeout = () => Promise.reject(new Error('The subscription did not load in time'));
  return value ? success(value) : withTimeout(set(userProfileProvider), onTimeout, 10_000);
}
