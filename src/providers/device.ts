/** What is known of the phone. */
import { atom } from 'jotai';
import { holder } from '../common/atoms.ts';
import type { Package } from '../models/access-control.ts';
import { app } from '../native/app.ts';
import type { WifiSsidPermission } from '../native/wifi-ssid.ts';

export type Brightness = 'light' | 'dark';

/** Android's SDK level. */
export const versionProvider = holder(0);
export const systemBrightnessProvider = holder<Brightness>('dark');
/** How much larger than usual the user has set the text of all apps. */
export const systemTextScaleProvider = holder(1);
export const localIpProvider = holder<string | null>(null);
export const currentSSIDProvider = holder<string | null>(null);
export const batteryOptimizationDisableProvider = holder<boolean>(false);
export const locationPermissionsProvider = holder<WifiSsidPermission>('denied');

export const packagesProvider = holder<readonly Package[]>([]);
export const Packages = {
  /** Asks the phone once for its installed apps. */
  load: atom(null, async (get, set) => {
    if (get(packagesProvider).length === 0) set(packagesProvider, await app.getPackages());
    return get(packagesProvider);
  }),
};
