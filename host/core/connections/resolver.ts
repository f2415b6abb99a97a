/** Looks names up as the configuration wants it; everything else is left to the system. */
import { lookup as ask } from 'node:dns/promises';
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
    // The system answers an address with itself.
    const found = given.map((each) => ask(each, { all: true, family: ipv6 || isIP(each) ? 0 : 4 }));
    return (await Promise.all(found)).flat();
  }

  /** The first address, or nothing. */
  async addressOf(name: string): Promise<string | null> {
    const [first] = await this.resolve(name).catch(() => []);
    return first?.address ?? null;
  }

  /** For Node's own sockets. */
  readonly lookup: LookupFunction = (name, options, done) => {
    this.resolve(name).then(
      (all) => (options.all ? done(null, all) : done(null, all[0]!.address, all[0]!.family)),
      (error: Error) => done(error, ''),
    );
  };
}
