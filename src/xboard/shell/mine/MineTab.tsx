/** The account tab: its two layouts, its refresh, and the card of a guest. */
import loginIcon from '@material-design-icons/svg/round/login.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { userProfileProvider } from '../../panel/account-data.ts';
import { authStateProvider, sessionRevisionProvider } from '../../state.ts';
import { updateServiceProvider } from '../../updates/update-check.ts';
import { PullToRefresh } from '../../widgets/PullToRefresh.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCard } from '../../widgets/XbCard.tsx';
import { XbSyncBanner } from '../../widgets/XbSpinner.tsx';
import { RefreshButton, useRefresh } from '../RefreshButton.tsx';
import type { TabProps } from '../tab-props.ts';
import { TabHeader } from '../TabHeader.tsx';
import { useTabLayout } from '../XbContentHeader.tsx';
import { AccountRows } from './AccountRows.tsx';
import { AccountSection } from './AccountSection.tsx';
import { AppRows } from './AppRows.tsx';
import css from './MineTab.module.css';

/**
 * Keyed by the session revision, the content is mounted afresh when the session changes. That
 * drops the refresh state, so the next account does not inherit a countdown. Any state other than
 * authenticated counts as a guest, including one that is not settled yet.
 */
export function MineTab(props: TabProps) {
  const isGuest = useAtomValue(authStateProvider) !== 'authenticated';
  const session = useAtomValue(sessionRevisionProvider);
  return <SessionMine key={session} {...props} isGuest={isGuest} />;
}

function SessionMine({ isGuest, isActive, onLogin }: TabProps & { isGuest: boolean }) {
  const store = useStore();
  const { isWide, maxWidth } = useTabLayout();
  // The profile and the update check start together, and the refresh lasts until both are done. If
  // either rejects, the combined promise rejects at once. The text is for a refresh that comes too
  // soon.
  const refresh = useRefresh(
    () => Promise.all([store.set(userProfileProvider), store.get(updateServiceProvider).check()]),
    '信息刚刷新过，请稍后再试',
  );
  // Built once and placed by layout: above the scroller when wide, inside it when narrow. A guest
  // gets no button here and no pull handler below, so neither can start a refresh.
  const header = (
    <TabHeader title="我的">{!isGuest && <RefreshButton label="刷新信息" refresh={refresh} />}</TabHeader>
  );
  // The data-wide attribute is undefined when narrow, because React would write false as text and
  // a selector for the attribute would still match.
  return (
    <PullToRefresh onRefresh={isGuest ? undefined : refresh.start}>
      {isWide && header}
      <div className={css.scroller}>
        {!isWide && header}
        <div className={css.content} data-wide={isWide || undefined} style={{ maxWidth }}>
          {refresh.isRefreshing && (
            <div className={css.banner}>
              <XbSyncBanner />
            </div>
          )}
          <div>
            {isGuest ? (
              <GuestCard onLogin={onLogin} />
            ) : (
              <AccountSection isActive={isActive} isRefreshing={refresh.isRefreshing} />
            )}
            <AccountRows isGuest={isGuest} isLarge={isWide} />
          </div>
          <AppRows isGuest={isGuest} isLarge={isWide} />
        </div>
      </div>
    </PullToRefresh>
  );
}

/**
 * Takes the place of AccountSection, so the profile is not read for a guest by this part of the
 * tab.
 */
function GuestCard({ onLogin }: { onLogin: () => void }) {
  return (
    <XbCard padding={20} className={css.guest}>
      <h2>未登录</h2>
      <p>登录后同步专属节点与套餐</p>
      <XbButton icon={loginIcon} isWide onPressed={onLogin}>
        登录 / 注册
      </XbButton>
    </XbCard>
  );
}
