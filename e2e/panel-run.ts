/** One run of the branded app without its screens, from the start of its host until it is killed. */
import { bridge, attachHost } from '../bridge/client.ts';
import { setupActionProvider } from '../src/actions/setup-action.ts';
import { storeActionProvider } from '../src/actions/store-action.ts';
import { restoreRunState } from '../src/application-start.ts';
import { listen, type Store } from '../src/common/atoms.ts';
import { deferred } from '../src/common/timing.ts';
import { coreManager } from '../src/manager/core-manager.ts';
import { isListeningProvider } from '../src/providers/running.ts';
import { configProvider, patchBraskConfigProvider } from '../src/providers/settings.ts';
import { orderWritesProvider } from '../src/xboard/pages/orders/order-writes.ts';
import { markNoticesRead, noticeStateProvider } from '../src/xboard/panel/notices.ts';
import { xboardServiceProvider } from '../src/xboard/panel/xboard-service.ts';
import { authStateNotifierProvider } from '../src/xboard/session/session.ts';
import { apiEndpointProvider, ownerKeyProvider, xboardSdkProvider } from '../src/xboard/state.ts';
import {
  isSyncingProvider,
  lastSyncOutcomeProvider,
  subscriptionServiceProvider,
} from '../src/xboard/subscription/sync.ts';
import { SubscriptionTriggers } from '../src/xboard/subscription/triggers.ts';
import { startModule, stopModule } from '../testing/panel/start-module.ts';
import { storedProfiles } from '../testing/panel/synced-profiles.ts';
import { freePort } from '../testing/servers.ts';
import { socketFrom, startHost, type HostOptions } from '../testing/start-host.ts';

export type PanelRun = Awaited<ReturnType<typeof startPanelRun>>;

/**
 * The bridge is attached before the module and the core start, so that their calls reach this
 * host. Calls are counted only from the end of the start, so those made while starting do not
 * shift a test's count.
 */
export async function startPanelRun(options: HostOptions) {
  const host = await startHost(options);
  const disconnect = attachHost(host, socketFrom(host.address));
  const store = await startModule();
  await startCore(store);
  const killed = deferred();
  return {
    ...servicesOf(store),
    host,
    afterCalls: countCalls(),
    /** Whatever was in flight at the kill never settles, so race it against this. */
    killed: killed.promise,
    // `killed` resolves last, so whoever raced against it continues when the host is gone and the
    // module has stopped.
    async kill() {
      disconnect();
      await host.kill();
      stopModule(store);
      killed.resolve();
    },
  };
}

/** What the app does after its first frame, as far as it writes files. */
async function startCore(store: Store): Promise<void> {
  const mixedPort = await freePort();
  store.set(patchBraskConfigProvider, (config) => ({ ...config, mixedPort }));
  // Listening begins before the run state is restored, so that a configuration change made during
  // the restore also asks for a save.
  listen(store, configProvider, () => store.get(storeActionProvider).savePreferencesDebounce());
  coreManager(store);
  await restoreRunState(store);
}

/**
 * The services are taken from the store once, while `state` and `token` read it again at each call
 * and so show the current values.
 */
const servicesOf = (store: Store) => ({
  session: store.get(authStateNotifierProvider),
  subscription: store.get(subscriptionServiceProvider),
  service: store.get(xboardServiceProvider),
  orders: store.get(orderWritesProvider),
  connect: () => store.get(setupActionProvider).updateStatus(true),
  afterPayment: () => SubscriptionTriggers.afterPayment(store),
  async readNotices() {
    // Nothing is marked when the notices failed to load or there are none.
    const state = await store.set(noticeStateProvider);
    if (state.ok && state.value.notices.length > 0) await markNoticesRead(store, state.value);
  },
  token: () => store.get(xboardSdkProvider)!.getToken(),
  state: () => ({
    owner: store.get(ownerKeyProvider),
    endpoint: store.get(apiEndpointProvider),
    isConnected: store.get(isListeningProvider),
    isSyncing: store.get(isSyncingProvider),
    lastSync: store.get(lastSyncOutcomeProvider),
  }),
  storedProfiles,
  preferenceKeys: async () => Object.keys(await bridge.call('preferences.read')),
});

/** Returns a function that waits for so many further calls to the host: a place in the app's work, on any machine. */
function countCalls(): (count: number) => Promise<void> {
  // Does nothing until a test asks for a count. There is one slot, so a new wait replaces the
  // previous one, which then never resolves if it was still pending.
  let onCall = () => {};
  for (const name of ['call', 'fetch'] as const) {
    // The original is bound before it is replaced, so the wrapper calls the real method and not
    // itself.
    const original = bridge[name].bind(bridge) as (...call: unknown[]) => unknown;
    // Counts first and then passes the call on, so the last counted call is still sent before the
    // waiting test continues.
    Object.assign(bridge, { [name]: (...call: unknown[]) => (onCall(), original(...call)) });
  }
  // With a count of 2, the first call lowers it to 1 and the second to 0, which resolves. The
  // count must be at least 1, since 0 would drop to -1 and never match.
  return (count) =>
    new Promise((resolve) => {
      onCall = () => {
        if (--count === 0) resolve();
      };
    });
}
