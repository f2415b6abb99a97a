/** DNS lookups: applies the `hosts` and `ipv6` settings, then uses the system resolver. */
import { lookup as systemLookup } from 'node:dns/promises';
import type { LookupAddress } from 'node:dns';
import { isIP, type LookupFunction } from 'node:net';
import { isOwnComputer } from '../address.ts';
import type { Settings } from '../config.ts';
import { Refused } from './request.ts';

export class Resolver {
  readonly #settings: () => Settings;

  constructor(settings: () => Settings) {
    this.#settings = settings;
  }

  /** All addresses of a name; throws when it has none. */
  async resolve(name: string): Promise<LookupAddress[]> {
    const { hosts, ipv6 } = this.#settings();
    const given = [hosts.get(name.toLowerCase()) ?? name].flat().map((each) => `${each as string}`.trim());
    // Looking up an IP address returns that address.
    const found = given.map((each) => systemLookup(each, { all: true, family: ipv6 || isIP(each) ? 0 : 4 }));
    const all = (await Promise.all(found)).flat();
    // A name without addresses in `hosts`. Node's sockets would throw where nothing can catch it.
    if (all.length === 0) throw new Error(`${name} has no address`);
    return all;
  }

  /** The first address, or null. */
  async addressOf(name: string): Promise<string | null> {
    const [first] = await this.resolve(name).catch(() => []);
    return first?.address ?? null;
  }

  /** The `lookup` option for Node's sockets. */
  readonly lookup = lookupWith((name) => this.resolve(name));

  /** The same for clients that must not reach this computer. */
  readonly lookupElsewhere = lookupWith(async (name) => {
    const all = await this.resolve(name);
    for (const { address } of all) refuseOwnComputer(address);
    return all;
  });
}

const lookupWith =
  (resolve: (name: string) => Promise<LookupAddress[]>): LookupFunction =>
  (name, options, done) => {
    resolve(name).then(
      (all) => (options.all ? done(null, all) : done(null, all[0]!.address, all[0]!.family)),
      (error: Error) => done(error, ''),
    );
  };

/** Throws if a name or IP address is one of this computer. */
export function refuseOwnComputer(host: string): void {
  if (/(^|\.)localhost$/.test(host) || (isIP(host) && isOwnComputer(host)))
    throw new Refused('Only local clients may connect to this computer’s services');
}
