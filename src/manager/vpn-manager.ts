/** Pauses the VPN on excluded Wi-Fi networks, and offers a restart when its settings have changed. */
import { equal } from '../../values/equal.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import { listen, type Store } from '../common/atoms.ts';
import { debouncer, throttler } from '../common/timing.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showNotifier } from '../navigation/messages.ts';
import { isStartProvider, suspendProvider } from '../providers/running.ts';
import { lastVpnStateProvider, vpnStateProvider, type VpnState } from '../providers/setup-input.ts';

export function vpnManager(store: Store): () => void {
  const setup = store.get(setupActionProvider);
  const suspend = debouncer();
  const tip = throttler(6000);
  const stops = [
    listen(store, suspendProvider, () => {
      if (store.get(isStartProvider)) suspend.call(() => setup.followSuspend());
    }),
    listen(
      store,
      vpnStateProvider,
      (state) => void tip.call(() => offerRestart(store, state), { fire: true }),
    ),
  ];
  return () => stops.forEach((stop) => stop());
}

function offerRestart(store: Store, state: VpnState): void {
  if (!store.get(isStartProvider) || equal(state, store.get(lastVpnStateProvider))) return;
  const texts = currentAppLocalizations();
  const setup = store.get(setupActionProvider);
  const restart = () => Promise.all([setup.updateStatus(false), setup.updateStatus(true)]);
  showNotifier(texts.vpnConfigChangeDetected, { text: texts.restart, run: () => void restart() });
}
