/** The endpoint race of the running app: how it probes, and what a new endpoint changes. */
import type { Store } from '../common/atoms.ts';
import { SentryBootstrap } from './crash-reports/reporter.ts';
import { probeEndpoint } from './endpoints/probe.ts';
import { EndpointRaceController } from './endpoints/race.ts';
import { apiEndpointProvider, xboardSdkProvider } from './state.ts';
import { subscriptionServiceProvider } from './subscription/sync.ts';
import { SubscriptionTriggers } from './subscription/triggers.ts';
import { updateServiceProvider } from './updates/update-check.ts';

export const createAppRace = (store: Store) =>
  new EndpointRaceController({
    probe: (url) => probeEndpoint(store, url),
    onApiWinner(url) {
      const wasInUse = url === store.get(apiEndpointProvider);
      store.get(xboardSdkProvider)?.updateBaseUrl(url);
      store.set(apiEndpointProvider, url);
      SentryBootstrap.setTag('endpoint.current', url);
      store.get(updateServiceProvider).apiChanged();
      if (wasInUse) SubscriptionTriggers.afterEndpointConfirmed(store);
      else SubscriptionTriggers.afterEndpointChange(store);
    },
    afterSubscriptionWinner: () => store.get(subscriptionServiceProvider).retryNow(),
  });
