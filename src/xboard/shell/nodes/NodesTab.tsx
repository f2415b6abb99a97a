/** The nodes tab: the chosen group or the reason why there is none, and the refresh of the subscription. */
import { useAtomValue, useStore } from 'jotai';
import { useState } from 'react';
import { requestLists } from '../../../actions/connect/refresh-lists.ts';
import type { Access } from '../../../common/atoms.ts';
import { currentProfileIdProvider } from '../../../providers/settings.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { authStateProvider, sessionRevisionProvider } from '../../state.ts';
import { diskFullText } from '../../subscription/disk-space.ts';
import { subscriptionServiceProvider, type XbSyncOutcome } from '../../subscription/sync.ts';
import { PullToRefresh } from '../../widgets/PullToRefresh.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbSyncBanner } from '../../widgets/XbSpinner.tsx';
import { RefreshButton, useRefresh } from '../RefreshButton.tsx';
import type { TabProps } from '../tab-props.ts';
import { TabHeader } from '../TabHeader.tsx';
import { useTabLayout } from '../XbContentHeader.tsx';
import { GroupChooser } from './GroupChooser.tsx';
import { XbNodesAdapter, type XbLine } from './node-groups.ts';
import { GuestNodes, NodesUnavailable } from './NodesUnavailable.tsx';
import { unavailableReasonProvider } from './unavailable-reason.ts';
import { XbNodeGroup } from './XbNodeGroup.tsx';
import css from './NodesTab.module.css';

/**
 * The session serves as the key, so another session mounts the account view anew and no chosen
 * group carries over.
 */
export function NodesTab(props: TabProps) {
  const isSignedIn = useAtomValue(authStateProvider) === 'authenticated';
  const session = useAtomValue(sessionRevisionProvider);
  return isSignedIn ? <AccountNodes key={session} {...props} /> : <GuestNodes onLogin={props.onLogin} />;
}

function AccountNodes({ nodeTarget, onGoToMine }: TabProps) {
  const store = useStore();
  const { isWide, maxWidth } = useTabLayout();
  // The header button, the pull gesture and the retry button share this one object, and with it
  // the running state and the wait.
  const refresh = useRefresh(() => refreshNodes(store), '节点刚刷新过，请稍后再试');
  const reason = useAtomValue(unavailableReasonProvider);
  const { groups, group, choose } = useChosenGroup(nodeTarget);
  // A reason outranks the groups: chooser and list disappear even if groups are still in the
  // store.
  const shown = reason ? undefined : group;
  return (
    <div className={css.tab} data-wide={isWide || undefined}>
      <TabHeader title="选择线路">
        <RefreshButton label="刷新节点" refresh={refresh} />
      </TabHeader>
      {refresh.isRefreshing && (
        <div className={css.banner}>
          <XbSyncBanner text="正在刷新节点，请稍候…" />
        </div>
      )}
      <div className={css.body} style={{ maxWidth }}>
        {shown && <GroupChooser groups={groups} chosen={shown.name} isRail={isWide} onChosen={choose} />}
        <PullToRefresh onRefresh={refresh.start}>
          {reason && <NodesUnavailable reason={reason} onGoToMine={onGoToMine} onRetry={refresh.start} />}
          {shown && (
            <XbNodeGroup key={shown.name} group={shown} columns={isWide ? 2 : 1} target={nodeTarget} />
          )}
        </PullToRefresh>
      </div>
    </div>
  );
}

/** The user's choice holds until the next jump from another tab. */
function useChosenGroup(target: XbLine | null) {
  const groups = useAtomValue(XbNodesAdapter.groups);
  // The name is kept with the target that was present when it was chosen, which makes a later
  // target recognisable as new.
  const [choice, setChoice] = useState({ name: target?.group, target });
  // Sets state during rendering, so React renders again before the old group is shown. Targets are
  // compared as objects: a second jump to the same line counts as new. Storing the target ends the
  // repetition, and a null target leaves the choice alone.
  if (target && target !== choice.target) setChoice({ name: target.group, target });
  // If the chosen group has vanished or none was chosen, the first one is used; without groups the
  // result is undefined.
  return {
    groups,
    group: groups.find(({ name }) => name === choice.name) ?? groups[0],
    // Stores the current target too; otherwise the check above would undo the choice at once.
    choose: (name: string) => setChoice({ name, target }),
  };
}

/**
 * Outcomes without an entry get the general failure text in refreshNodes.
 */
const outcomeMessages: Partial<Record<XbSyncOutcome, string>> = {
  diskFull: diskFullText,
  subscriptionExpired: '套餐已过期，请前往续费 / 购买',
  trafficExhausted: '本周期流量已用尽，请购买流量包或更改套餐',
  noSubscription: '当前套餐无可用线路，请购买套餐',
  authExpired: '登录已过期，请重新登录',
};

/**
 * Reloads the profile and requests the lists without waiting for either; only the sync decides
 * when the refresh ends and what is reported.
 */
async function refreshNodes(access: Access): Promise<void> {
  const { get, set } = access;
  // Remembered so that a sync which ends after a sign-out or a change of account shows no message
  // to the next session.
  const session = get(sessionRevisionProvider);
  // A plan that was renewed elsewhere would otherwise still count as expired.
  void set(userProfileProvider);
  requestLists(access, get(currentProfileIdProvider));
  const outcome = await get(subscriptionServiceProvider).sync({ force: true });
  if (outcome !== 'ok' && session === get(sessionRevisionProvider))
    XbCenterToast.showBrief(outcomeMessages[outcome] ?? '刷新失败，请稍后重试');
}
