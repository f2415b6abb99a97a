/** The device's native channels for the app, its installer and the Wi-Fi name. */
import { stat } from 'node:fs/promises';
import { BridgeError } from '../../bridge/contract.ts';
import { writeJson } from '../../values/exact-json.ts';
import { map, text } from '../../values/record.ts';
import { nullIfMissing } from '../disk.ts';
import { insideHome } from '../inside-home.ts';
import type { Device } from '../handlers.ts';
import { print } from '../print.ts';
import { packageIcon } from './package-icon.ts';

export type Channel = Readonly<Record<string, (argument: unknown) => unknown>>;

/**
 * The argument is unchecked, so it is read as a map of texts first. The entry is read again
 * because `get` gives undefined for a name that is not there.
 */
const named = (name: string, argument: unknown) => text.read(map(text).read(argument).get(name));

export interface Shortcut {
  /** Null until the app has set it. */
  label: string | null;
}

/**
 * The caller owns `shortcut` and sees the label that `initShortcuts` puts into it. The phone's
 * settings are not kept here: each call that needs them asks `file` again.
 */
export function appChannel({ home, file }: Device, shortcut: Shortcut): Channel {
  // The page's side of the bridge handles these four. They reach the host only when there is no page.
  const needsScreen = () => false;
  return {
    moveTaskToBack: needsScreen,
    openAppSettings: needsScreen,
    openBatteryOptimizationSettings: needsScreen,
    tip: needsScreen,
    isBatteryOptimizationDisabled: async () => (await file.read()).batteryOptimizationDisabled,
    getPackages: async () => writeJson((await file.read()).packages),
    getChinaPackageNames: async () => writeJson((await file.read()).chinaPackages),
    async getPackageIcon(argument) {
      const name = named('packageName', argument);
      // The first entry with this name counts. An unknown package gives null, not an error.
      const found = (await file.read()).packages.find(({ packageName }) => packageName === name);
      return found ? packageIcon(home, found) : null;
    },
    // The simulated device has no list of recent apps.
    updateExcludeFromRecents: () => true,
    initShortcuts(argument) {
      shortcut.label = text.read(argument);
      return true;
    },
  };
}

export function installerChannel({ home, file }: Device): Channel {
  return {
    // Installs nothing; success is a printed line and null. The path is checked first, so one
    // outside the home folder fails whatever the settings say.
    async installApk(argument) {
      const path = await insideHome(home, named('path', argument));
      const { installApk } = await file.read();
      // A missing file gives undefined and an empty one 0, so both end in the same error, even if
      // the phone is set to refuse.
      if (!(await nullIfMissing(stat(path)))?.size)
        throw new BridgeError('failed', 'There is no package to install');
      if (installApk === 'refuse')
        throw new BridgeError('failed', 'The phone refused to install the package');
      print(`would install ${path}`);
      return null;
    },
  };
}

const granted = 0;
const denied = 1;

export function wifiChannel({ file }: Device): Channel {
  return {
    async getSsid() {
      const { connections, wifi, locationPermission } = await file.read();
      // The name needs both a Wi-Fi connection and the permission. Without either, the app gets
      // null and cannot tell which is lacking.
      return connections.includes('wifi') && locationPermission === granted ? wifi.ssid : null;
    },
    checkPermission: async () => (await file.read()).locationPermission,
    async requestPermission() {
      const { locationPermission, locationAnswer } = await file.read();
      // Only a denied permission leads to a new answer; any other value is returned as it is. With
      // permission 1 and answer 0, the first request stores and returns 0, and a second one finds
      // 0 and changes nothing.
      if (locationPermission !== denied) return locationPermission;
      // Awaited before the answer is returned, so that a `getSsid` that follows finds the new
      // permission.
      await file.change({ locationPermission: locationAnswer });
      return locationAnswer;
    },
  };
}
