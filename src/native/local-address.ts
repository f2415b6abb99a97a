import { bridge } from '../../bridge/client.ts';
import type { NetworkInterface } from '../../bridge/contract.ts';

/** The device's IP address on the local network; an empty string if there is none. */
export const getLocalIpAddress = async () => localAddressOf(await bridge.call('phone.interfaces'));

/** Prefers Wi-Fi, then IPv4. */
export function localAddressOf(interfaces: readonly NetworkInterface[]): string {
  const reachable = interfaces.filter(
    ({ address, isInternal }) => !isInternal && !/^(169\.254\.|fe[89ab])/i.test(address),
  );
  return reachable.toSorted((a, b) => rank(a) - rank(b))[0]?.address ?? '';
}

const rank = ({ name, family }: NetworkInterface) =>
  (/wlan|wi-fi|^(en0|eth0)$/i.test(name) ? 0 : 2) + (family === 'IPv4' ? 0 : 1);
