/** Keeps the host in sync with the settings, and handles the quick-settings tile and the shortcut. */
import { bridge } from '../../bridge/client.ts';
import { equal } from '../../values/equal.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import type { SharedState } from '../models/shared-state.ts';
import { app } from '../native/app.ts';
import { preferences } from '../native/preferences.ts';
import { coreStatusProvider, isStartProvider } from '../providers/running.ts';
import { appSettingProvider } from '../providers/settings.ts';
import { sharedStateProvider } from '../providers/setup-input.ts';

const hiddenProvider = derived((get) => get(appSettingProvider).hidden);

/**
 * Starts the listeners and returns the function that ends them. The settings are saved with a
 * delay, while the VPN service is told about a change right away.
 */
export function androidManager(store: Store): () => void {
  const save = debouncer(1000);
  const saveNow = () => void save.flush();
  // Leaving the page would lose a save that is still waiting, so it is written now.
  addEventListener('pagehide', saveNow);
  const stops = [
    listen(store, hiddenProvider, (hidden) => void app.updateExcludeFromRecents(hidden), { now: true }),
    listen(store, sharedStateProvider, (next, previous) => {
      save.call(() => preferences.saveSharedState(next));
      syncVpnService(next, previous);
    }),
    handleTile(store),
    () => removeEventListener('pagehide', saveNow),
  ];
  return () => stops.forEach((stop) => stop());
}

/** The core got the selections with its set-up; the VPN service does not need them. */
function syncVpnService(next: SharedState, previous?: SharedState): void {
  // With this field blanked, two states that differ only in their selections compare equal and no
  // call is made.
  const withoutPicks = (state: SharedState) => ({ ...state, setupParams: null });
  if (previous && equal(withoutPicks(next), withoutPicks(previous))) return;
  void service.syncState(withoutPicks(next));
}

function handleTile(store: Store): () => void {
  const setup = store.get(setupActionProvider);
  return bridge.on('channel.event', ({ channel, method }) => {
    if (channel !== 'com.tarnwell.brask/tile') return;
    const isRunning = store.get(isStartProvider);
    const texts = currentAppLocalizations();
    // If the app counts as started but the core is disconnected, a toggle means start, not stop.
    const toggled = isRunning && store.get(coreStatusProvider) !== 'disconnected' ? 'stop' : 'start';
    // Methods other than `toggle` are taken literally, and those that are neither start nor stop
    // do nothing.
    const request = method === 'toggle' ? toggled : method;
    // A start is ignored only if the app is both started and connected, so it can still revive a
    // lost connection.
    if (request === 'start' && !(isRunning && service.isConnected)) {
      void setup.updateStatus(true);
      void app.tip(texts.startVpn);
    } else if (request === 'stop' && isRunning) {
      // The status change is not awaited, so the tip appears without waiting for the stop to
      // finish.
      void setup.updateStatus(false);
      void app.tip(texts.stopVpn);
    }
  });
}
