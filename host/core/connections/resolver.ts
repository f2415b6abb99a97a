/** DNS lookups: applies the `hosts` and `ipv6` settings, then uses the system resolver. */
import { lookup as systemLookup } from 'node:dns/promises';
import type { LookupAddress } from 'node:dns';
import { isIP, type LookupFunction } from 'node:net';
import type { Settings } from '../config.ts';

export class Resolver {
  readonly #settings: () => Settings;

  constructor(settings: () => Settings) {
    this.#settings = settings;
  }

  /** All addresses of a name; throws when it has none. */
  async resolve(name: string): Promise<LookupAddress[]> {
    const { hosts, ipv6 } = this.#settings();
    const given = [hosts.get(name) ?? name].flat().map(String);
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
  readonly lookup: LookupFunction = (name, options, done) => {
    this.resolve(name).then(
      (all) => (options.all ? done(null, all) : done(null, all[0]!.address, all[0]!.family)),
      (error: Error) => done(error, ''),
    );
  };
}
