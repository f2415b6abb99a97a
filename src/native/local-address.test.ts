import { expect, test } from 'vitest';
import { localAddressOf } from './local-address.ts';

test.each([
  ['Wi-Fi before others', 'rmnet0 10.0.0.2, wlan0 192.168.0.2', '192.168.0.2'],
  ['Wi-Fi with IPv6 alone before others', 'rmnet0 10.0.0.2, wlan0 2001:db8::2', '2001:db8::2'],
  ['IPv4 before IPv6', 'tun0 2001:db8::1, usb0 10.0.0.3', '10.0.0.3'],
  [
    'loopback and link-local addresses are skipped',
    'lo 127.0.0.1, eth0 fe80::1, eth0 169.254.3.4, usb0 10.0.0.4',
    '10.0.0.4',
  ],
  ['empty without a network', 'lo 127.0.0.1', ''],
])('%s', (_what, interfaces, expected) => {
  const addresses = interfaces.split(', ').map((each) => {
    const [name = '', address = ''] = each.split(' ');
    return {
      name,
      address,
      family: address.includes(':') ? 'IPv6' : 'IPv4',
      isInternal: name === 'lo',
    } as const;
  });
  expect(localAddressOf(addresses)).toBe(expected);
});
