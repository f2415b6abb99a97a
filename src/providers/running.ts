/** Whether the app is ready, the core connected and the proxy started, and for how long. */
import { atom } from 'jotai';
import { derived, holder } from '../common/atoms.ts';
import { currentSSIDProvider } from './device.ts';
import { excludeSSIDsProvider } from './settings.ts';

export type CoreStatus = 'connecting' | 'connected' | 'disconnected';

/** The core was connected and the run state restored. */
export const initProvider = holder<boolean>(false);
export const coreStatusProvider = holder<CoreStatus>('connecting');
/** Milliseconds since the proxy was started: 0 while it is starting, null while it is stopped. */
export const runTimeProvider = holder<number | null>(null);
export const isStartProvider = derived((get) => get(runTimeProvider) !== null);
/** Whether the core's port accepts requests. False while a started proxy is starting up, paused or without a core. */
export const isListeningProvider = holder<boolean>(false);

/** On an excluded Wi-Fi network a started proxy pauses. */
export const suspendProvider = derived((get) => {
  const ssid = get(currentSSIDProvider);
  return ssid !== null && get(excludeSSIDsProvider).includes(ssid);
});

/** Incrementing this rechecks the public IP address. */
export const checkIpNumProvider = holder(0);
export const CheckIpNum = {
  add: atom(null, (_get, set) => set(checkIpNumProvider, (number) => number + 1)),
};
