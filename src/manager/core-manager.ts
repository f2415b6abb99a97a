/** Answers the core's events, and hands it a newly chosen profile and changed settings. */
import { bridge } from '../../bridge/client.ts';
import { coreActionProvider } from '../actions/core-action.ts';
import { proxiesActionProvider } from '../actions/proxies-action.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { FixedList } from '../common/fixed-list.ts';
import { debouncer } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { listenToCore, type CoreEventListener } from '../core/core-events.ts';
import { service } from '../core/service.ts';
import type { TrackerInfo } from '../models/connections.ts';
import { showNotifier } from '../navigation/messages.ts';
import { logsProvider, Requests, requestsProvider } from '../providers/activity.ts';
import { delayDataSourceProvider, Providers } from '../providers/proxies.ts';
import { coreStatusProvider, initProvider } from '../providers/running.ts';
import { appSettingProvider, currentProfileIdProvider } from '../providers/settings.ts';
import { updateParamsProvider } from '../providers/setup-input.ts';

/** Delay results and provider loads come in long series; the groups follow after the last of them. */
const quietTime = 5000;
/** Requests come by the hundred; the list takes those of one moment together. */
const requestPause = 100;

/** The core forgets this wish when it ends, so it is told again after each connect. */
const wantsLogsProvider = derived((get) =>
  get(coreStatusProvider) === 'connected' ? get(appSettingProvider).openLogs : null,
);

export function coreManager(store: Store): () => void {
  const setup = store.get(setupActionProvider);
  const stops = [
    listenToCore(answerEvents(store)),
    listen(store, currentProfileIdProvider, () => followProfile(store)),
    listen(store, updateParamsProvider, () => setup.updateConfigDebounce()),
    listen(store, wantsLogsProvider, (on) => on !== null && void coreController.streamLogs(on), {
      now: true,
    }),
    followConnection(store),
    service.onTimeout(() => void store.get(coreActionProvider).checkCore()),
  ];
  return () => stops.forEach((stop) => stop());
}

function answerEvents(store: Store): CoreEventListener {
  const proxies = store.get(proxiesActionProvider);
  const [afterDelays, afterLoads] = [debouncer(quietTime), debouncer(quietTime)];
  const requests: TrackerInfo[] = [];
  return {
    onLog: ({ logLevel, payload }) => logLevel === 'error' && showNotifier(payload),
    onDelay(delay) {
      proxies.setDelay(delay);
      afterDelays.call(() => proxies.updateGroupsDebounce());
    },
    onRequest(request) {
      if (requests.push(request) > 1) return;
      setTimeout(() => store.set(Requests.add, ...requests.splice(0)), requestPause);
    },
    onLoaded(name) {
      void reloadProvider(store, name);
      afterLoads.call(() => proxies.updateGroupsDebounce());
    },
    onCrash: (message) => void store.get(coreActionProvider).crash(message),
  };
}

async function reloadProvider(store: Store, name: string): Promise<void> {
  store.set(Providers.setProvider, await coreController.getExternalProvider(name));
}

/** What is known of the old profile's proxies and traffic says nothing about the new one. */
function followProfile(store: Store): void {
  if (!store.get(initProvider)) return;
  store.set(delayDataSourceProvider, new Map());
  store.set(logsProvider, new FixedList(500));
  store.set(requestsProvider, new FixedList(500));
  void store.get(setupActionProvider).switchProfile();
}

/** After a break the phone may be one that was started anew, without a core. */
function followConnection(store: Store): () => void {
  let wasLost = false;
  return bridge.onState((state) => {
    if (state === 'connected' && wasLost) void store.get(coreActionProvider).checkCore();
    wasLost = state === 'connecting';
  });
}
