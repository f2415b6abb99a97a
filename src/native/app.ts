/** What the phone does for the app besides the proxy core and the VPN. */
import { bridge, perHost } from '../../bridge/client.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { list, text } from '../../values/record.ts';
import { Package } from '../models/access-control.ts';
import { imageAddress } from './image-file.ts';

const invoke = (method: string, argument?: unknown) =>
  bridge.invoke('com.tarnwell.brask/app', method, argument);
const isTrue = async (method: string, argument?: unknown) => (await invoke(method, argument)) === true;

/** Rows ask for the same few icons again and again. */
const icons = perHost(() => new Map<string, Promise<string | null>>());

export const app = {
  moveTaskToBack: () => isTrue('moveTaskToBack'),
  openAppSettings: () => isTrue('openAppSettings'),
  openBatteryOptimizationSettings: () => isTrue('openBatteryOptimizationSettings'),
  isBatteryOptimizationDisabled: () => isTrue('isBatteryOptimizationDisabled'),
  updateExcludeFromRecents: (value: boolean) => isTrue('updateExcludeFromRecents', { value }),
  /** Shows a short message that also stands while the app is in the background. */
  tip: (message: string) => isTrue('tip', { message }),
  /** Names the entry of the app's icon that starts and stops the proxy. */
  initShortcuts: (label: string) => isTrue('initShortcuts', label),

  /** The installed apps, each once. */
  async getPackages(): Promise<readonly Package[]> {
    const answer = await invoke('getPackages');
    const packages = answer === null ? [] : list(Package).read(parseJson(text.read(answer)));
    return [...new Map(packages.map((each) => [writeJson(each), each])).values()];
  },

  async getChinaPackageNames(): Promise<readonly string[]> {
    const answer = await invoke('getChinaPackageNames');
    return answer === null ? [] : list(text).read(parseJson(text.read(answer)));
  },

  /** Address of an app's icon for an `<img>`; nothing for an unknown app. */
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
