/** Why a signed-in user has no nodes to choose from. */
import type { Getter } from 'jotai';
import { now } from '../../../../values/time.ts';
import { derived } from '../../../common/atoms.ts';
import { currentProfileProvider } from '../../../providers/current-profile.ts';
import { coreStatusProvider, initProvider } from '../../../providers/running.ts';
import { loadingProvider } from '../../../providers/screen-state.ts';
import { failedProfileProvider, activeProfileIdProvider } from '../../../providers/setup-input.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { isDiskFullProvider, isSyncingProvider, lastSyncOutcomeProvider } from '../../subscription/sync.ts';
import { XbNodesAdapter } from './node-groups.ts';

export type UnavailableReason = 'noLines' | 'exhausted' | 'loading' | 'loadFailed' | 'diskFull';

/** Null when there are nodes and the plan allows their use. */
export const unavailableReasonProvider = derived(
  (get) => planReason(get) ?? (get(XbNodesAdapter.groups).length > 0 ? null : emptyListReason(get)),
);

function planReason(get: Getter): UnavailableReason | null {
  const outcome = get(lastSyncOutcomeProvider);
  const { status, value } = get(userProfileProvider);
  // The value from before a pending or failed reload may predate a payment.
  const plan = status === 'fulfilled' ? value : undefined;
  if (outcome === 'subscriptionExpired' || outcome === 'noSubscription') return 'noLines';
  if (plan?.expiredAt && plan.expiredAt.us <= now().us) return 'noLines';
  const isUsedUp = plan && plan.planId !== null && plan.totalBytes > 0 && plan.usedBytes >= plan.totalBytes;
  return outcome === 'trafficExhausted' || isUsedUp ? 'exhausted' : null;
}

/** A download that failed or a core that is down must not send a paying user to the shop. */
function emptyListReason(get: Getter): UnavailableReason {
  if (get(isSyncingProvider) || get(loadingProvider('proxies')) || !get(initProvider)) return 'loading';
  const id = get(currentProfileProvider)?.id;
  if (id === undefined || id === get(failedProfileProvider) || get(coreStatusProvider) === 'disconnected')
    return get(isDiskFullProvider) ? 'diskFull' : 'loadFailed';
  return id === get(activeProfileIdProvider) ? 'noLines' : 'loading';
}
