/** The app's settings that a brand decides: the language under the shell, and IPv6 once. */
import { listen, type Store } from '../common/atoms.ts';
import { preferences } from '../native/preferences.ts';
import { initProvider } from '../providers/running.ts';
import { appSettingProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { xboardConfig } from './config.ts';
import { logFailure } from './crash-reports/reporter.ts';
import { moduleLifetimeProvider } from './state.ts';

export function applyDefaults(store: Store): void {
  if (xboardConfig().shellEnabled)
    store.set(appSettingProvider, (setting) => ({ ...setting, locale: 'zh_CN' }));
  const whenInitialized = (isInitialized: boolean) => {
    if (isInitialized)
      enableIpv6Once(store).catch((error: unknown) => logFailure('default-ipv6 apply failed', error));
  };
  const stop = listen(store, initProvider, whenInitialized, { now: true });
  store.get(moduleLifetimeProvider).signal.addEventListener('abort', stop);
}

const ipv6DefaultKey = 'xb_ipv6_default_applied_v1';

/** Once per installation, so that the user can turn it off for good. */
async function enableIpv6Once(store: Store): Promise<void> {
  if ((await preferences.get(ipv6DefaultKey)) === true) return;
  store.set(patchBraskConfigProvider, (config) => ({ ...config, ipv6: true }));
  await preferences.set(ipv6DefaultKey, true);
}
