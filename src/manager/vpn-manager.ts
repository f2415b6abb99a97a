/** Pauses the VPN on excluded Wi-Fi networks, and offers a restart when its settings have changed. */
import { setupActionProvider } from '../actions/setup-action.ts';
import { equal } from '../../values/equal.ts';
import { listen, type Store } from '../common/atoms.ts';
import { debouncer, throttler } from '../common/timing.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showNotifier } from '../navigation/messages.ts';
import { isStartProvider, suspendProvider } from '../providers/running.ts';
import { lastSetupProvider, vpnStateProvider, type VpnState } from '../providers/setup-input.ts';

export function vpnManager(store: Store): () => void {
  const setup = store.get(setupActionProvider);
  const suspend = debouncer();
  const tip = throttler(6000);
  const stops = [
    listen(store, suspendProvider, (isSuspended) => {
      if (store.get(isStartProvider)) suspend.call(() => setup.suspend(isSuspended));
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
  if (!store.get(isStartProvider) || equal(state, store.get(lastSetupProvider).vpnState)) return;
  const texts = currentAppLocalizations();
  const setup = store.get(setupActionProvider);
  const restart = async () => {
    await setup.updateStatus(false);
    await setup.updateStatus(true);
  };
  showNotifier(texts.vpnConfigChangeDetected, { text: texts.restart, run: () => void restart() });
}
