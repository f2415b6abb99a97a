/** The endpoint race of the running app: how it probes, and what a new endpoint changes. */
import type { Store } from '../common/atoms.ts';
import { SentryBootstrap } from './crash-reports/reporter.ts';
import { probeEndpoint } from './endpoints/probe.ts';
import { EndpointRaceController } from './endpoints/race.ts';
import { apiEndpointProvider, moduleLifetimeProvider, xboardSdkProvider } from './state.ts';
import { subscriptionServiceProvider } from './subscription/sync.ts';
import { SubscriptionTriggers } from './subscription/triggers.ts';
import { updateServiceProvider } from './updates/update-check.ts';

export const createAppRace = (store: Store) =>
  new EndpointRaceController({
    probe: (url) => probeEndpoint(store, url),
    apiInUse: () => store.get(apiEndpointProvider),
    onApiWinner(url, isFailOver) {
      const wasInUse = url === store.get(apiEndpointProvider);
      store.get(xboardSdkProvider)?.updateBaseUrl(url);
      store.set(apiEndpointProvider, url);
      SentryBootstrap.setTag('endpoint.current', url);
      store.get(updateServiceProvider).apiChanged();
      // While calls fail on every endpoint, those of a sync would change it again, and so on without end.
      if (isFailOver) return;
      if (wasInUse) SubscriptionTriggers.afterEndpointConfirmed(store);
      else SubscriptionTriggers.afterEndpointChange(store);
    },
    retrySync: () => store.get(subscriptionServiceProvider).retryNow(),
    signal: store.get(moduleLifetimeProvider).signal,
  });
