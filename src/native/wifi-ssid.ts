/** The name of the current Wi-Fi, which the phone tells only with the permission to know the location. */
import { bridge } from '../../bridge/client.ts';
import { choice, text, type Of } from '../../values/record.ts';

export const WifiSsidPermission = choice('WifiSsidPermission', {
  granted: 0,
  denied: 1,
  permanentlyDenied: 2,
});
export type WifiSsidPermission = Of<typeof WifiSsidPermission>;

const invoke = (method: string) => bridge.invoke('wifi_ssid', method);
const permission = (answer: unknown) =>
  answer === null ? 'permanentlyDenied' : WifiSsidPermission.read(answer);

export const wifiSsidManager = {
  /** Nothing without Wi-Fi or without the permission. */
  async getSsid(): Promise<string | null> {
    const answer = await invoke('getSsid');
    return answer === null ? null : text.read(answer);
  },
  checkPermission: async () => permission(await invoke('checkPermission')),
  /** Asks the user, where the phone still allows it. */
  requestPermission: async () => permission(await invoke('requestPermission')),
};
