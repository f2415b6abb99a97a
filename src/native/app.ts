/** Host services other than the proxy core and the VPN. */
import { bridge, perHost } from '../../bridge/client.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { list, text } from '../../values/record.ts';
import { Package } from '../models/access-control.ts';
import { imageAddress } from './image-file.ts';

const invoke = (method: string, argument?: unknown) =>
  bridge.invoke('com.tarnwell.brask/app', method, argument);
const isTrue = async (method: string, argument?: unknown) => (await invoke(method, argument)) === true;

/** Cached: list rows request the same few icons repeatedly. */
const icons = perHost(() => new Map<string, Promise<string | null>>());

export const app = {
  moveTaskToBack: () => isTrue('moveTaskToBack'),
  openAppSettings: () => isTrue('openAppSettings'),
  openBatteryOptimizationSettings: () => isTrue('openBatteryOptimizationSettings'),
  isBatteryOptimizationDisabled: () => isTrue('isBatteryOptimizationDisabled'),
  updateExcludeFromRecents: (value: boolean) => isTrue('updateExcludeFromRecents', { value }),
  /** Shows a toast, which is visible even while the app is in the background. */
  tip: (message: string) => isTrue('tip', { message }),
  /** Sets the label of the launcher shortcut that starts and stops the proxy. */
  initShortcuts: (label: string) => isTrue('initShortcuts', label),

  /** The installed apps, without duplicates. */
  async getPackages(): Promise<readonly Package[]> {
    const result = await invoke('getPackages');
    const packages = result === null ? [] : list(Package).read(parseJson(text.read(result)));
    return [...new Map(packages.map((each) => [writeJson(each), each])).values()];
  },

  async getChinaPackageNames(): Promise<readonly string[]> {
    const result = await invoke('getChinaPackageNames');
    return result === null ? [] : list(text).read(parseJson(text.read(result)));
  },

  /** An app's icon as a URL for an `<img>`; null for an unknown app. */
  getPackageIcon(packageName: string): Promise<string | null> {
    const known = icons().get(packageName);
    if (known) return known;
    const icon = loadIcon(packageName);
    icons().set(packageName, icon);
    icon.catch(() => icons().delete(packageName));
    return icon;
  },
};

async function loadIcon(packageName: string): Promise<string | null> {
  const path = await invoke('getPackageIcon', { packageName });
  return typeof path === 'string' ? imageAddress(path) : null;
}
