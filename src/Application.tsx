/** The root view: theme, navigator, messages, managers, and the home screen. */
import { useAtomValue, useStore } from 'jotai';
import { useEffect } from 'react';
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
import { themeSettingProvider } from './providers/settings.ts';
import { currentBrightnessProvider, textScaleProvider } from './providers/view.ts';
import { Theme } from './theme/Theme.tsx';
import { HomePage } from './views/home/HomePage.tsx';
import { MessageDialogs } from './widgets/dialog/MessageDialogs.tsx';
import { StatusMessages } from './widgets/status/StatusMessages.tsx';

const managers = [androidManager, appStateManager, coreManager, connectivityManager, vpnManager];

const pureBlack = { surface: '#000', surfaceContainer: '#0d0d0d' };
const ownColors = {};

export function Application() {
  const { primaryColor, schemeVariant, pureBlack: wantsBlack } = useAtomValue(themeSettingProvider);
  const isDark = useAtomValue(currentBrightnessProvider) === 'dark';
  const textScale = useAtomValue(textScaleProvider);
  const store = useStore();
  useEffect(() => runApplication(store), [store]);
  return (
    <Theme
      {...(primaryColor === null ? {} : { seed: primaryColor })}
      variant={schemeVariant}
      dark={isDark}
      textScale={textScale}
      overrides={isDark && wantsBlack ? pureBlack : ownColors}
    >
      <NavigatorView navigator={rootNavigator}>
        <HomePage />
        <MessageDialogs />
      </NavigatorView>
      <StatusMessages />
    </Theme>
  );
}

/** Everything that goes on beside the screens. */
function runApplication(store: Store): () => void {
  const goBack = () => {
    if (!rootNavigator.back()) void store.get(systemActionProvider).back();
  };
  const stops = [
    ...managers.map((manager) => manager(store)),
    listenForBrowserBack(goBack),
    startApplication(store),
  ];
  return () => stops.toReversed().forEach((stop) => stop());
}
