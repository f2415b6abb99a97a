/** Proxies and groups: which members a group has, and which one it uses now. */
import { builtIn, globalGroup, includesOthers, knownNames } from './check-config.ts';
import { GroupEntry, readPart, type Config, type ProxyEntry } from './config.ts';
import { whyUnusable } from './connections/outbound.ts';
import { filterPattern } from './filter-pattern.ts';
import { withTimeLimit } from './time-limit.ts';

/** What the delay tests have found. It outlasts a set-up. */
export class Delays {
  /** The last delay of each proxy for each test URL, in milliseconds; -1 after a failure. */
  readonly #byUrl = new Map<string, Map<string, number>>();
  /** The member that each url-test group uses. */
  readonly used = new Map<string, string>();
  /** How many tests are running. */
  running = 0;

  set(url: string, proxy: string, delay: number): void {
    this.#byUrl.set(url, (this.#byUrl.get(url) ?? new Map<string, number>()).set(proxy, delay));
  }

  /** The delay, or infinity when the proxy has not been reached. */
  get(url: string, proxy: string): number {
    const delay = this.#byUrl.get(url)?.get(proxy) ?? -1;
    return delay > 0 ? delay : Infinity;
  }

  isTested(url: string, proxy: string): boolean {
    return this.#byUrl.get(url)?.has(proxy) ?? false;
  }
}

export interface Way {
  /** The names from the requested group down to the proxy. */
  chain: string[];
  proxy: ProxyEntry;
}

/** The member that a group uses, and the proxy that it leads to. */
interface Choice {
  member: string;
  proxy: ProxyEntry;
}

/**
 * The choices of one evaluation, by group. Without them, groups in groups would be evaluated once for each way that
 * leads to them.
 */
export type Choices = Map<string, Choice>;

const builtInProxies = builtIn.map((name): ProxyEntry => {
  // PASS and COMPATIBLE exist only so that they can be referenced; they carry no traffic.
  const type = name === 'DIRECT' ? 'direct' : 'reject';
  return { name, type, options: {} };
});

/** In place of a proxy that should be there, but is not. DIRECT never takes its place. */
const missing: ProxyEntry = { name: 'REJECT', type: 'missing', options: {} };

/** Timeout for all group filters, in milliseconds. 200 filters over 5000 proxies take about a tenth of it. */
const filterTimeLimit = 3000;
/** Of all groups together. The app lists them all. */
const maxMembers = 300_000;

export class Proxies {
  readonly groups = new Map<string, GroupEntry>();
  readonly #config: Config;
  readonly #provided: (provider: string) => readonly ProxyEntry[];
  readonly #delays: Delays;
  /** Members that the user has chosen, by group. */
  readonly #pins: Map<string, string>;
  /** The default test URL for groups without their own. */
  readonly #testUrl: string;
  readonly #proxies = new Map<string, ProxyEntry>();
  #members = new Map<string, readonly string[]>();
  /** By group, the member that replaces a dead proxy until that is tested again. */
  readonly #spares = new Map<string, { dead: string; member: string }>();

  constructor(
    config: Config,
    provided: (provider: string) => readonly ProxyEntry[],
    delays: Delays,
    pins: ReadonlyMap<string, string>,
    testUrl: string,
  ) {
    this.#config = config;
    // Drop provided proxies that are named like a group, since they could form a cycle, or like DIRECT.
    const taken = new Set([...builtIn, globalGroup, ...config.groups.map(({ name }) => name)]);
    this.#provided = (provider) => provided(provider).filter(({ name }) => !taken.has(name));
    this.#delays = delays;
    this.#pins = new Map(pins);
    this.#testUrl = testUrl;
    this.refresh();
  }

  /** Recomputes all members, e.g. after a provider has loaded. Changes nothing if it throws. */
  refresh(): void {
    const { proxies, proxyProviders, groups } = this.#config;
    this.#members = this.#membersOfAll(groups);
    this.#proxies.clear();
    const provided = [...proxyProviders].flatMap(([provider, { override }]) =>
      this.#provided(provider).map((proxy) => ({
        ...proxy,
        options: { ...proxy.options, ...(override as object | null) },
      })),
    );
    for (const proxy of [...builtInProxies, ...proxies]) this.#proxies.set(proxy.name, proxy);
    for (const proxy of provided) if (!this.#proxies.has(proxy.name)) this.#proxies.set(proxy.name, proxy);

    const others = [...this.#proxies.keys()].slice(builtIn.length);
    const everything = [...groups.map(({ name }) => name), ...others, 'DIRECT', 'REJECT'];
    // Until the only proxies are loaded, their providers count as missing members.
    const named = [...(others.length === 0 ? proxyProviders.keys() : []), ...everything];
    this.groups.clear();
    this.groups.set(globalGroup, GroupEntry({ name: globalGroup, type: 'select', proxies: named }));
    for (const group of groups) this.groups.set(group.name, group);
    if (!this.#members.has(globalGroup)) this.#members.set(globalGroup, everything);
  }

  /** Resolves a name to a proxy by following each group's selection. */
  follow(name: string, host = '', choices: Choices = new Map()): Way {
    const proxy = this.#endOf(name, host, choices);
    const chain = [name];
    for (let next = choices.get(name); next; next = choices.get(next.member)) chain.push(next.member);
    return { chain, proxy };
  }

  /** Whether the user has selected this way, at least in part. */
  isPicked({ chain }: Way): boolean {
    return chain.some((group, i) => i > 0 && this.#pins.get(chain[i - 1]!) === group);
  }

  has(name: string): boolean {
    return this.groups.has(name) || this.#proxies.has(name);
  }

  /** Pins the user's selection; an empty name restores automatic selection. */
  pin(groupName: string, member: string): void {
    const group = this.groups.get(groupName);
    if (!group) throw new Error(`proxy group "${groupName}" not found`);
    if (member && !this.#members.get(groupName)!.includes(member))
      throw new Error(`proxy group "${groupName}": "${member}" not found`);
    if (member) this.#pins.set(groupName, member);
    else this.#pins.delete(groupName);
  }

  testUrlOf({ url }: GroupEntry): string {
    return url || this.#testUrl;
  }

  /** The proxies that the members of a group resolve to. */
  endsOf(group: GroupEntry): string[] {
    const choices: Choices = new Map();
    const members = this.#members.get(group.name)!;
    return [...new Set(members.map((member) => this.#endOf(member, '', choices).name))];
  }

  /**
   * What an automatic group that uses this proxy could use instead, the best first. Nothing if the user has selected it, or
   * with a direct way among the members, which would take over whenever the network is lost for a moment.
   */
  sparesFor(proxy: ProxyEntry, group: GroupEntry): string[] {
    const isPinned = this.#members.get(group.name)!.includes(this.#pins.get(group.name) ?? '');
    if (!isAutomatic(group) || isPinned || this.#endOf(group.name, '', new Map()).name !== proxy.name)
      return [];
    const ends = this.endsOf(group);
    if (ends.some((name) => this.#proxies.get(name)?.type === 'direct')) return [];
    const delay = (name: string) => this.#delays.get(this.testUrlOf(group), name);
    const spares = ends.filter((name) => name !== proxy.name);
    return group.type === 'fallback' ? spares : spares.toSorted((a, b) => delay(a) - delay(b));
  }

  /** Does not change the delay of the dead proxy, because groups with DIRECT see that, too. */
  replace(dead: ProxyEntry, group: GroupEntry, spare: string): void {
    const choices: Choices = new Map();
    const member = this.#members
      .get(group.name)!
      .find((each) => this.#endOf(each, '', choices).name === spare);
    if (!member) return;
    this.#spares.set(group.name, { dead: dead.name, member });
    this.#delays.used.set(group.name, member);
  }

  /** Call it for each result of a delay test. */
  setDelay(url: string, proxy: string, delay: number): void {
    this.#delays.set(url, proxy, delay);
    for (const [group, { dead }] of this.#spares)
      if (dead === proxy && url === this.testUrlOf(this.groups.get(group)!)) this.#spares.delete(group);
  }

  /** All proxies and groups, in the format that the app reads. */
  list() {
    const proxies = new Map<string, object>();
    const choices: Choices = new Map();
    for (const { name, type } of this.#proxies.values()) proxies.set(name, { name, type: capitalised(type) });
    for (const group of this.groups.values()) {
      const { name, type, hidden, icon, url } = group;
      const now = type === 'load-balance' || type === 'relay' ? '' : this.#choose(group, '', choices).member;
      const members = this.#members.get(name)!;
      // The app marks the selected member as long as it is listed, but another one may have taken its place.
      const pin = this.#pins.get(name) ?? '';
      const isReplaced = members.includes(now) && this.#endOf(pin, '', choices) === missing;
      const listed = isReplaced ? members.filter((member) => member !== pin) : members;
      const all = listed.length > 0 ? listed : [missing.name];
      const testUrl = url && { testUrl: url };
      proxies.set(name, { name, type: groupTypes[type], now, all, hidden, icon, ...testUrl });
    }
    return { proxies, all: [...this.groups.keys()] };
  }

  #endOf(name: string, host: string, choices: Choices): ProxyEntry {
    const group = this.groups.get(name);
    if (!group) return this.#proxies.get(name) ?? missing;
    if (group.type === 'relay') return { name, type: 'relay', options: {} };
    return this.#choose(group, host, choices).proxy;
  }

  #choose(group: GroupEntry, host: string, choices: Choices): Choice {
    const known = choices.get(group.name);
    if (known) return known;
    const member = this.#memberOf(group, host, choices);
    const proxy = member === null ? missing : this.#endOf(member, host, choices);
    const choice = { member: member ?? missing.name, proxy };
    choices.set(group.name, choice);
    return choice;
  }

  /**
   * A group uses the selected member, or else one that depends on its type. If the selected or the first member is gone, or
   * leads to a missing proxy, another proxy takes its place. Returns null if there is none: DIRECT never does.
   */
  #memberOf(group: GroupEntry, host: string, choices: Choices): string | null {
    const { name, type, url, proxies, tolerance } = group;
    const all = this.#members.get(name)!;
    const pin = type === 'load-balance' ? undefined : this.#pins.get(name);
    const endOf = (member: string) => this.#endOf(member, host, choices);
    if (pin && all.includes(pin) && endOf(pin) !== missing) return pin;
    const isFirstGone = proxies.length > 0 && (proxies[0] !== all[0] || endOf(proxies[0]!) === missing);
    // An old selection does not matter in a group that the profile now defines only with DIRECT and REJECT.
    const isGone = pin ? includesOthers(group) || !proxies.every(isBuiltIn) : isFirstGone;
    const isProxy = (member: string) => isForProxy(endOf(member)) && endOf(member) !== missing;
    const members = isGone ? all.filter(isProxy) : all;
    if (members.length === 0) return null;
    const testUrl = url || this.#testUrl;
    const delay = (member: string) => this.#delays.get(testUrl, endOf(member).name);
    const isAlive = (member: string) => delay(member) < Infinity;
    const spare = this.#spares.get(name);
    // Once no member leads to the dead proxy, nothing would test it and so end the replacement.
    const isNeeded = spare && members.some((member) => endOf(member).name === spare.dead);
    if (isNeeded && members.includes(spare.member)) return spare.member;
    if (type === 'url-test') {
      const { running, used } = this.#delays;
      const last = members.find((member) => member === used.get(name));
      // While tests run, some delays are older than others, and cannot be compared.
      const lead = running > 0 ? Number.MAX_SAFE_INTEGER : Math.max(0, tolerance);
      const best = lowest(members, delay);
      const chosen = last && delay(last) <= delay(best) + lead ? last : best;
      if (running === 0 && isAlive(chosen)) used.set(name, chosen);
      return chosen;
    }
    if (type === 'fallback') {
      // DIRECT replaces proxies that have failed, not those that are unsupported or still in their first test.
      const hasFailed = (member: string) =>
        !whyUnusable(endOf(member)) && this.#delays.isTested(testUrl, endOf(member).name);
      const untried = members.findIndex((member) => !hasFailed(member));
      const isNext = (member: string, place: number) =>
        isAlive(member) && (endOf(member).type !== 'direct' || untried < 0 || place <= untried);
      return members.find(isNext) ?? members[0]!;
    }
    if (type !== 'load-balance') return members[0]!;
    const alive = members.filter(isAlive);
    const candidates = alive.length > 0 ? alive : members;
    return candidates[hash(host) % candidates.length]!;
  }

  #membersOfAll(groups: readonly GroupEntry[]): Map<string, readonly string[]> {
    const members = new Map<string, readonly string[]>();
    const known = knownNames(this.#config);
    let count = 0;
    const addGroup = (group: GroupEntry) => {
      const own = readPart(`proxy group "${group.name}"`, () => this.#membersOf(group, known));
      count += own.length;
      if (count > maxMembers)
        throw new Error(`the proxy groups have more than ${maxMembers.toLocaleString('en')} members in all`);
      members.set(group.name, own);
    };
    withTimeLimit(
      filterTimeLimit,
      () => groups.forEach(addGroup),
      () => `proxy group "${groups[members.size]?.name}": its filter takes too long`,
    );
    return members;
  }

  #membersOf(group: GroupEntry, known: ReadonlySet<string>): string[] {
    const { proxies, proxyProviders } = this.#config;
    const { includeAll, includeAllProxies, includeAllProviders } = group;
    const providers = includeAll || includeAllProviders ? [...proxyProviders.keys()] : group.use;
    const brought = [
      ...(includeAll || includeAllProxies ? proxies : []),
      ...providers.flatMap((provider) => this.#provided(provider)),
    ];
    const isIn = group.filter ? filterPattern(group.filter) : null;
    const isOut = group.excludeFilter ? filterPattern(group.excludeFilter) : null;
    const excluded = group.excludeType.toLowerCase().split('|');
    const kept = brought.filter(
      ({ name, type }) =>
        (isIn?.test(name) ?? true) && !(isOut?.test(name) ?? false) && !excluded.includes(type.toLowerCase()),
    );
    const own = group.proxies.filter((name) => known.has(name));
    return [...new Set([...own, ...kept.map(({ name }) => name)])];
  }
}

/** Throws when the filters take too long for the configuration's own proxies. */
export const checkFilters = (config: Config) => new Proxies(config, () => [], new Delays(), new Map(), '');

/** Whether regular tests choose the group's member. */
export const isAutomatic = ({ type }: GroupEntry) => type === 'url-test' || type === 'fallback';

const isBuiltIn = (name: string) => builtIn.some((known) => known === name);

/** Whether requests are sent on, but not directly. True also if the proxy is missing or cannot be used. */
export const isForProxy = ({ type }: ProxyEntry) => type !== 'direct' && type !== 'reject';

const groupTypes: Readonly<Record<GroupEntry['type'], string>> = {
  select: 'Selector',
  'url-test': 'URLTest',
  fallback: 'Fallback',
  'load-balance': 'LoadBalance',
  relay: 'Relay',
};

const capitalised = (type: string) => type.charAt(0).toUpperCase() + type.slice(1);

function lowest(members: readonly string[], delay: (member: string) => number): string {
  let [best] = members;
  let least = Infinity;
  for (const member of members) {
    const value = delay(member);
    if (value < least) [best, least] = [member, value];
  }
  return best!;
}

function hash(text: string): number {
  let sum = 0;
  for (let i = 0; i < text.length; i++) sum = (Math.imul(sum, 31) + text.charCodeAt(i)) >>> 0;
  return sum;
}
