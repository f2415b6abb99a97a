/** IP addresses as bytes, and lookup tables of CIDR ranges. */
import { isIP, isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';

/** 4 or 16 bytes. */
export function addressBytes(address: string): Uint8Array {
  if (isIPv4(address)) return Uint8Array.from(address.split('.'), Number);
  const [plain = ''] = address.split('%');
  // The URL parser normalizes any IPv6 address to hexadecimal groups.
  const [head = '', tail] = new URL(`http://[${plain}]`).hostname.slice(1, -1).split('::');
  const groups = (text = '') => (text ? text.split(':') : []);
  const [before, after] = [groups(head), groups(tail)];
  const all = [...before, ...Array<string>(8 - before.length - after.length).fill('0'), ...after];
  return Uint8Array.from(all.flatMap((group) => [parseInt(group, 16) >> 8, parseInt(group, 16) & 255]));
}

const mapped = '0'.repeat(80) + '1'.repeat(16);

/** The address as a bit string, prefixed with its family ("4" or "6"). */
function bits(address: string): string {
  const all = Array.from(addressBytes(address), (byte) => byte.toString(2).padStart(8, '0')).join('');
  if (all.length === 32) return `4${all}`;
  return all.startsWith(mapped) ? `4${all.slice(96)}` : `6${all}`;
}

/** Finds the values of all ranges that contain an address. Lookup time does not grow with their number. */
export class RangeTable<T> {
  readonly #byPrefix = new Map<string, T[]>();
  readonly #lengths = new Set<number>();

  /** Throws if `range` is not an IP address or CIDR range. */
  add(range: string, value: T): void {
    const [address = '', length] = range.split('/');
    if (!isIP(address) || (length !== undefined && !/^\d{1,3}$/.test(length)))
      throw new Error(`${range} is not an IP range`);
    const all = bits(address);
    const prefix = all.slice(0, length === undefined ? all.length : Number(length) + 1);
    this.#lengths.add(prefix.length);
    const known = this.#byPrefix.get(prefix);
    if (known) known.push(value);
    else this.#byPrefix.set(prefix, [value]);
  }

  find(address: string): T[] {
    if (this.#lengths.size === 0) return [];
    const all = bits(address);
    const found: T[] = [];
    for (const length of this.#lengths)
      if (length <= all.length) found.push(...(this.#byPrefix.get(all.slice(0, length)) ?? []));
    return found;
  }
}

function ranges(...all: string[]): (address: string) => boolean {
  const table = new RangeTable<true>();
  for (const range of all) table.add(range, true);
  return (address) => table.find(address).length > 0;
}

const isLoopback = ranges('127.0.0.0/8', '0.0.0.0/8', '::1', '::');

/** Whether an address leads to this computer: loopback, or its own in one of its networks. */
export function isOwnComputer(address: string): boolean {
  if (isLoopback(address)) return true;
  const own = Object.values(networkInterfaces()).flatMap((each) => each ?? []);
  return own.some((each) => bits(each.address) === bits(address));
}

/** Whether an address is not publicly routable. */
export const isPrivate = ranges(
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.168.0.0/16',
  '224.0.0.0/4',
  '::/127',
  'fc00::/7',
  'fe80::/10',
  'ff00::/8',
);
