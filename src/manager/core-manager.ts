/** Handles the core's events, and sends it profile switches and changed settings. */
import { abortProfileDownload, applySettings } from '../actions/connect/apply-profile.ts';
import { coreActionProvider } from '../actions/core-action.ts';
import { proxiesActionProvider } from '../actions/proxies-action.ts';
import { errorText, showError } from '../actions/safe-run.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { FixedList } from '../common/fixed-list.ts';
import { debouncer } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { listenToCore, type CoreEventListener } from '../core/core-events.ts';
import { service } from '../core/service.ts';
import type { TrackerInfo } from '../models/connections.ts';
import { onReconnect, onVisibilityChange } from '../native/lifecycle.ts';
import { showNotifier } from '../navigation/messages.ts';
import { logsProvider, Requests, requestsProvider } from '../providers/activity.ts';
import { currentProfileProvider } from '../providers/current-profile.ts';
import { restoreCountProvider } from '../providers/database/profiles.ts';
import { delayDataSourceProvider, Providers } from '../providers/proxies.ts';
import { coreStatusProvider, initProvider } from '../providers/running.ts';
import { appSettingProvider, currentProfileIdProvider } from '../providers/settings.ts';
import { updateParamsProvider } from '../providers/setup-input.ts';

/** Delay results and provider loads arrive in long bursts; the groups reload after the last one. */
const quietTime = 5000;
/** Requests arrive by the hundred, so they are added to the list in batches. */
const requestPause = 100;

/** The core forgets the log subscription when it exits, so it is sent again after each connect. */
const wantsLogsProvider = derived((get) =>
  get(coreStatusProvider) === 'connected' ? get(appSettingProvider).openLogs : null,
);

/** When this changes, the download of the previous profile's missing file is aborted. */
const profileSourceProvider = derived((get) => {
  const profile = get(currentProfileProvider);
  return profile && { id: profile.id, url: profile.url, lastUpdateDate: profile.lastUpdateDate };
});

export function coreManager(store: Store): () => void {
  const stops = [
    listenToCore(eventHandlers(store)),
    listen(store, currentProfileIdProvider, () => followProfile(store)),
    // A restore can change a profile's file, selections and overrides without changing its ID.
    listen(store, restoreCountProvider, () => followProfile(store)),
    listen(store, profileSourceProvider, () => abortProfileDownload(store)),
    followSettings(store),
    listen(store, wantsLogsProvider, (on) => on !== null && void coreController.streamLogs(on), {
      now: true,
    }),
    // The host may have restarted and lost its core.
    onReconnect(() => void store.get(coreActionProvider).checkCore()),
    service.onTimeout(() => void store.get(coreActionProvider).checkCore()),
  ];
  return () => stops.forEach((stop) => stop());
}

function eventHandlers(store: Store): CoreEventListener {
  const proxies = store.get(proxiesActionProvider);
  const [afterDelays, afterLoads] = [debouncer(quietTime), debouncer(quietTime)];
  const requests: TrackerInfo[] = [];
  return {
    onLog: ({ logLevel, payload }) => logLevel === 'error' && showNotifier(errorText(payload)),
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

/** The old profile's delays, logs and requests do not apply to the new one. */
function followProfile(store: Store): void {
  if (!store.get(initProvider)) return;
  store.set(delayDataSourceProvider, new Map());
  store.set(logsProvider, new FixedList(500));
  store.set(requestsProvider, new FixedList(500));
  void store.get(setupActionProvider).switchProfile();
}

/** Sends changed settings once they have settled. */
function followSettings(store: Store): () => void {
  const update = debouncer();
  const stops = [
    listen(store, updateParamsProvider, () => update.call(() => applySettings(store).catch(showError))),
    onVisibilityChange((isVisible) => {
      if (isVisible || !service.isConnected) return;
      // A hidden page may never be shown again, so settings and selections cannot wait, not even for a set-up in flight.
      void coreController.updateConfig(store.get(updateParamsProvider));
      store.get(proxiesActionProvider).sendSelections();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
