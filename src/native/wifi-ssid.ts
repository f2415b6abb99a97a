/** The current Wi-Fi network's name, which is only available with the location permission. */
import { bridge } from '../../bridge/client.ts';
import { choice, text, type Of } from '../../values/record.ts';

export const WifiSsidPermission = choice('WifiSsidPermission', {
  granted: 0,
  denied: 1,
  permanentlyDenied: 2,
});
export type WifiSsidPermission = Of<typeof WifiSsidPermission>;

const invoke = (method: string) => bridge.invoke('wifi_ssid', method);
const permission = (result: unknown) =>
  result === null ? 'permanentlyDenied' : WifiSsidPermission.read(result);

export const wifiSsidManager = {
  /** Returns null without Wi-Fi or without the permission. */
  async getSsid(): Promise<string | null> {
    const result = await invoke('getSsid');
    return result === null ? null : text.read(result);
  },
  checkPermission: async () => permission(await invoke('checkPermission')),
  /** Prompts the user, if the system still allows it. */
  requestPermission: async () => permission(await invoke('requestPermission')),
};
