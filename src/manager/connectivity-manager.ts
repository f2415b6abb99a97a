/** Tracks the device's network (Wi-Fi name, local IP address) and triggers checks of the public IP address. */
import { bridge } from '../../bridge/client.ts';
import { commonPrint } from '../common/app-log.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { isShellEnabled } from '../common/brand.ts';
import { getLocalIpAddress } from '../native/local-address.ts';
import { wifiSsidManager } from '../native/wifi-ssid.ts';
import { currentSSIDProvider, localIpProvider } from '../providers/device.ts';
import { NetworkDetection } from '../providers/network-detection.ts';
import { CheckIpNum, checkIpNumProvider, initProvider } from '../providers/running.ts';
import { appSettingProvider } from '../providers/settings.ts';

/** A new IP address takes a moment to be assigned. */
const addressPause = 300;

const checkIpProvider = derived((get) => ({
  isWanted:
    get(initProvider) &&
    (isShellEnabled() || get(appSettingProvider).dashboardWidgets.includes('networkDetection')),
  number: get(checkIpNumProvider),
}));

export function connectivityManager(store: Store): () => void {
  const stops = [
    listen(store, checkIpProvider, ({ isWanted }) => {
      if (isWanted) store.set(NetworkDetection.startCheck);
    }),
    followConnections(store),
  ];
  return () => stops.forEach((stop) => stop());
}

function followConnections(store: Store): () => void {
  let round = 0;
  let wasVpn = false;
  const changed = async (kinds: readonly string[]) => {
    const own = ++round;
    commonPrint.log(`connectivityChanged ${kinds.join(', ')}`);
    const isVpn = kinds.includes('vpn');
    // Starting and stopping the proxy already triggers an IP check.
    if (isVpn === wasVpn) store.set(CheckIpNum.add);
    wasVpn = isVpn;
    store.set(localIpProvider, null);
    const ssid = kinds.includes('wifi') ? await wifiSsidManager.getSsid().catch(() => null) : null;
    if (own !== round) return;
    store.set(currentSSIDProvider, ssid);
    await new Promise((resolve) => setTimeout(resolve, addressPause));
    const address = await getLocalIpAddress();
    if (own === round) store.set(localIpProvider, address);
  };
  void bridge.call('phone.connections').then(async (kinds) => {
    if (round === 0) await changed(kinds);
  });
  const stop = bridge.on('phone.connections', (kinds) => void changed(kinds));
  return () => {
    round++;
    stop();
  };
}
