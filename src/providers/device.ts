/** Information about the device. */
import { atom } from 'jotai';
import { holder } from '../common/atoms.ts';
import type { Package } from '../models/access-control.ts';
import { app } from '../native/app.ts';
import type { WifiSsidPermission } from '../native/wifi-ssid.ts';

export type Brightness = 'light' | 'dark';

/** Android's SDK level. */
export const versionProvider = holder(0);
export const systemBrightnessProvider = holder<Brightness>('dark');
/** The system-wide text scale factor. */
export const systemTextScaleProvider = holder(1);
export const localIpProvider = holder<string | null>(null);
export const currentSSIDProvider = holder<string | null>(null);
export const batteryOptimizationDisableProvider = holder<boolean>(false);
export const locationPermissionsProvider = holder<WifiSsidPermission>('denied');

export const packagesProvider = holder<readonly Package[]>([]);
export const Packages = {
  /** Loads the installed apps from the host, once. */
  load: atom(null, async (get, set) => {
    if (get(packagesProvider).length === 0) set(packagesProvider, await app.getPackages());
    return get(packagesProvider);
  }),
};
