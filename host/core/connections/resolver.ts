/** DNS lookups: applies the `hosts` and `ipv6` settings, then uses the system resolver, and remembers its answers. */
import type { LookupAddress } from 'node:dns';
import { isIP } from 'node:net';
import { currentNetwork } from '../../network.ts';
import { systemLookUp } from '../../open-socket.ts';
import { isOwnComputer } from '../address.ts';
import type { Settings } from '../config.ts';
import { Refused } from './request.ts';

/** In milliseconds. Not every system remembers answers, and a lost packet costs a lookup five seconds. */
const memory = 60_000;
/**
 * After this, in milliseconds, a lookup is repeated, because its packet may be lost. Only once: without an answer, each
 * occupies one of a few threads for ten seconds.
 */
const patience = 2000;

export class Resolver {
  readonly #settings: () => Settings;
  /** By name. They hold for one network and one set of settings. */
  readonly #answers = new Map<string, { answer: Promise<LookupAddress[]>; until: number }>();
  #validFor: { settings: Settings; network: string } | null = null;

  constructor(settings: () => Settings) {
    this.#settings = settings;
  }

  /** All addresses of a name; throws when it has none. */
  readonly lookUp = (name: string): Promise<LookupAddress[]> => {
    if (isIP(name)) return Promise.resolve([{ address: name, family: isIP(name) }]);
    this.#forgetOutdated();
    const known = this.#answers.get(name);
    if (known && performance.now() < known.until) return known.answer;
    const asked = this.#ask(name);
    const lookup = known
      ? { answer: Promise.race([known.answer, asked]), until: Infinity }
      : { answer: asked, until: performance.now() + patience };
    this.#answers.set(name, lookup);
    const remember = () => {
      lookup.until = Infinity;
      setTimeout(forget, memory);
    };
    const forget = () => this.forget(name);
    lookup.answer.then(remember, forget);
    return lookup.answer;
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

  /** Call it when a connection has failed: until the user has signed in to a Wi-Fi, all names may lead to its login page. */
  readonly forget = (name: string): void => {
    this.#answers.delete(name);
  };

  #forgetOutdated(): void {
    const settings = this.#settings();
    const network = currentNetwork();
    if (settings === this.#validFor?.settings && network === this.#validFor.network) return;
    this.#validFor = { settings, network };
    this.#answers.clear();
  }

  async #ask(name: string): Promise<LookupAddress[]> {
    const { hosts, ipv6 } = this.#settings();
    const given = [hosts.get(name.toLowerCase()) ?? name].flat().map((each) => `${each as string}`.trim());
    // Looking up an IP address returns that address.
    const found = given.map((each) => systemLookUp(each, ipv6 || isIP(each) ? 0 : 4));
    const all = (await Promise.all(found)).flat();
    // A name without addresses in `hosts`.
    if (all.length === 0) throw new Error(`${name} has no address`);
    return all;
  }
}

/** Throws if a name or IP address is one of this computer. */
export function refuseOwnComputer(host: string): void {
  if (/(^|\.)localhost$/.test(host) || (isIP(host) && isOwnComputer(host)))
    throw new Refused('Only local clients may connect to this computer’s services');
}
