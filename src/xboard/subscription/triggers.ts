/**
 * When the subscription is synced without the user asking: at start-up, after a sign-in, a payment, a restore or a change
 * of endpoint, and when the app comes back to the foreground, then at most once a day.
 */
import { holder, listen, type Access, type Store } from '../../common/atoms.ts';
import { restoreCountProvider } from '../../providers/database/profiles.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { userProfileProvider } from '../panel/account-data.ts';
import { createTokenStorage } from '../session/token-storage.ts';
import {
  authStateProvider,
  bootstrapReadyProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
  sessionRevisionProvider,
} from '../state.ts';
import { day, isDue } from '../util/interval.ts';
import { removeProfilesExcept } from './app-profile.ts';
import { subscriptionServiceProvider } from './sync.ts';

const lastResumeSyncProvider = holder<{ revision: number; time: number } | null>(null);

const canSync = ({ get }: Access) =>
  get(bootstrapReadyProvider) && get(authStateProvider) === 'authenticated';

/** The account data is fetched side by side with the profile. */
function syncAndRefresh(access: Access, force = true): void {
  if (!canSync(access)) return;
  void access.get(subscriptionServiceProvider).sync({ force });
  void access.set(userProfileProvider);
}

const removeStrayProfiles = (access: Access) =>
  removeProfilesExcept(access, access.get(ownerKeyProvider)).catch((error: unknown) =>
    SentryBootstrap.reportSwallowed(error, 'subscription stray profiles'),
  );

export const SubscriptionTriggers = {
  /** At start-up, once the session is restored: finishes a sign-out that was cut short, and follows restores. */
  async start(store: Store): Promise<void> {
    // A backup may lack the user's profile, or hold another account's.
    const stop = listen(store, restoreCountProvider, () => {
      void removeStrayProfiles(store);
      syncAndRefresh(store);
    });
    store.get(moduleLifetimeProvider).signal.addEventListener('abort', stop);
    // After a failed read of the token nobody is signed in, but the next start may need the account's profile again.
    const isUnread = store.get(ownerKeyProvider) === null && (await createTokenStorage().mayHaveToken());
    if (!isUnread) await removeStrayProfiles(store);
  },

  afterLogin: (access: Access) => syncAndRefresh(access),
  afterPayment: (access: Access) => syncAndRefresh(access),
  afterEndpointChange: (access: Access) => syncAndRefresh(access),

  /** The first race was won by the endpoint that the sync at start-up has used already. */
  afterEndpointConfirmed(access: Access): void {
    if (!canSync(access)) return;
    void access.get(subscriptionServiceProvider).repeatIfNeeded();
    void access.set(userProfileProvider);
  },

  onResume(access: Access): void {
    const revision = access.get(sessionRevisionProvider);
    const last = access.get(lastResumeSyncProvider);
    if (!canSync(access) || (last?.revision === revision && !isDue(last.time, day))) return;
    access.set(lastResumeSyncProvider, { revision, time: Date.now() });
    syncAndRefresh(access, false);
  },
};
