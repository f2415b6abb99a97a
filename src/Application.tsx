/** The root view: theme, navigator, messages, managers, and the home screen. */
import { useStore } from 'jotai';
import { useEffect, type ComponentType } from 'react';
import { systemActionProvider } from './actions/system-action.ts';
import { startApplication } from './application-start.ts';
import type { Store } from './common/atoms.ts';
import { androidManager } from './manager/android-manager.ts';
import { appStateManager } from './manager/app-state-manager.ts';
import { connectivityManager } from './manager/connectivity-manager.ts';
import { coreManager } from './manager/core-manager.ts';
import { vpnManager } from './manager/vpn-manager.ts';
import { listenForBrowserBack } from './navigation/browser-back.ts';
import { rootNavigator } from './navigation/navigator.ts';
import { NavigatorView } from './navigation/NavigatorView.tsx';
import type { PanelModule } from './panel-module.ts';
import { AppTheme } from './views/home/AppTheme.tsx';
import { MessageDialogs } from './widgets/dialog/MessageDialogs.tsx';
import { StatusMessages } from './widgets/status/StatusMessages.tsx';

/**
 * Started in this order and stopped in reverse.
 */
const managers = [androidManager, appStateManager, coreManager, connectivityManager, vpnManager];

export function Application({ Home, panel }: { Home: ComponentType; panel: PanelModule }) {
  const store = useStore();
  // `runApplication` returns its stop function, which React calls on unmount, and before starting
  // again if the store or the panel changes.
  useEffect(() => runApplication(store, panel), [store, panel]);
  return (
    <AppTheme>
      <NavigatorView navigator={rootNavigator}>
        <Home />
        <MessageDialogs />
      </NavigatorView>
      <StatusMessages />
      {panel.Overlay && <panel.Overlay />}
    </AppTheme>
  );
}

/** Starts everything that runs alongside the screens. Returns a function that stops it. */
function runApplication(store: Store, panel: PanelModule): () => void {
  const goBack = () => {
    // The system's back action runs only when the navigator reports that it had nothing to go back
    // to.
    if (!rootNavigator.back()) void store.get(systemActionProvider).back();
  };
  // The elements are evaluated from top to bottom, so the managers and the back listener are in
  // place before `startApplication` runs.
  const stops = [
    ...managers.map((manager) => manager(store)),
    listenForBrowserBack(goBack),
    startApplication(store, panel),
  ];
  // What started last stops first, so nothing loses a part that was started before it while still
  // running. `toReversed` copies the list, which leaves `stops` in its starting order.
  return () => stops.toReversed().forEach((stop) => stop());
}
