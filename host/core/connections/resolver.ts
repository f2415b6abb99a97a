/** DNS lookups: applies the `hosts` and `ipv6` settings, then uses the system resolver. */
import type { LookupAddress } from 'node:dns';
import { isIP } from 'node:net';
import { systemLookUp } from '../../open-socket.ts';
import { isOwnComputer } from '../address.ts';
import type { Settings } from '../config.ts';
import { Refused } from './request.ts';

export class Resolver {
  readonly #settings: () => Settings;

  constructor(settings: () => Settings) {
    this.#settings = settings;
  }

  /** All addresses of a name; throws when it has none. */
  readonly lookUp = async (name: string): Promise<LookupAddress[]> => {
    if (isIP(name)) return [{ address: name, family: isIP(name) }];
    const { hosts, ipv6 } = this.#settings();
    const given = [hosts.get(name.toLowerCase()) ?? name].flat().map((each) => `${each as string}`.trim());
    // Looking up an IP address returns that address.
    const found = given.map((each) => systemLookUp(each, ipv6 || isIP(each) ? 0 : 4));
    const all = (await Promise.all(found)).flat();
    // A name without addresses in `hosts`.
    if (all.length === 0) throw new Error(`${name} has no address`);
    return all;
  };

  /** The same for clients that must not reach this computer. */
  readonly lookUpElsewhere = async (name: string): Promise<LookupAddress[]> => {
    const all = await this.lookUp(name);
    for (const { address } of all) refuseOwnComputer(address);
    return all;
  };

  /** The first address, or null. */
  async addressOf(name: string): Promise<string | null> {
    const [first] = await this.lookUp(name).catch(() => []);
    return first?.address ?? null;
  }
}

/** Throws if a name or IP address is one of this computer. */
export function refuseOwnComputer(host: string): void {
  if (/(^|\.)localhost$/.test(host) || (isIP(host) && isOwnComputer(host)))
    throw new Refused('Only local clients may connect to this computer’s services');
}
