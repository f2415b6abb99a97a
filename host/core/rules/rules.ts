/** The rule list: finds the first rule that matches a request. */
import { isIP } from 'node:net';
import { isPrivate, RangeTable } from '../address.ts';
import { NameTable } from './name-table.ts';
import type { ClientRequest } from '../connections/request.ts';
import { withTimeLimit } from '../time-limit.ts';
import { waysToMatch } from './pattern-cost.ts';
import { conditionsIn, type Rule } from '../../../values/rule-line.ts';

export interface Subject extends ClientRequest {
  /** The target's IP address; undefined before the lookup, null if the lookup failed. */
  address: string | null | undefined;
}

/** Data that rules need besides the request. */
export interface Sources {
  countryOf(this: void, address: string): string | null;
  /** Whether there is a country database; true by default. */
  hasCountries?(this: void): boolean;
  /** The content of a rule provider; null until it is loaded. The rules of a provider cannot use others. */
  ruleSet?(this: void, name: string): RuleList | null;
  /** What a rule provider contains, which is known before it is loaded: domain, ipcidr or classical. */
  behaviorOf?(this: void, ruleSet: string): string | undefined;
}

interface Placed {
  place: number;
  rule: Rule;
}

interface Condition {
  test: (subject: Subject) => boolean;
  /** Whether the target must be resolved before `test` runs. */
  needsAddress: () => boolean;
  /** The sum of `waysToMatch` for all patterns in `test`. */
  ways: () => number;
  /** Whether the data for `test` is there, such as a rule set's content. Without it nothing matches. */
  hasData: () => boolean;
}

/** Domain and IP rules are indexed in tables, so ten thousand are as fast as a few. */
export class RuleList {
  readonly size: number;
  readonly #names = new NameTable<Placed>();
  readonly #targets = new RangeTable<Placed>();
  readonly #sources = new RangeTable<Placed>();
  /** The remaining rules in order, plus a marker at the first IP rule that needs a DNS lookup. */
  readonly #others: (Placed & Condition)[] = [];
  /** Rules that are invalid or unsupported, and might still concern a request: the first ones for each target. */
  readonly #skipped = new Map<string, Placed>();
  #asksForAddress = false;
  readonly #data: Sources;

  /** Invalid or unsupported rules never match and are passed to `skipped` with the reason. */
  constructor(rules: readonly Rule[], sources: Sources, skipped: (rule: Rule, reason: string) => void) {
    this.size = rules.length;
    this.#data = sources;
    for (const [place, rule] of rules.entries()) {
      try {
        this.#add({ place, rule }, sources);
      } catch (error) {
        skipped(rule, (error as Error).message);
        const key = `${this.#isAboutAddress(rule)} ${rule.target}`;
        if (!isAboutClient(rule) && !this.#skipped.has(key)) this.#skipped.set(key, { place, rule });
      }
    }
  }

  #add(placed: Placed, sources: Sources): void {
    const { type, payload } = placed.rule;
    if (type === 'DOMAIN') this.#names.addName(payload, placed);
    else if (type === 'DOMAIN-SUFFIX') this.#names.addSuffix(payload, placed);
    else if (type === 'DOMAIN-KEYWORD') this.#names.addWord(payload, placed);
    else if (rangeTypes.has(type)) this.#addRange(placed);
    else this.#others.push({ ...placed, ...conditionOf(placed.rule, sources) });
  }

  #addRange(placed: Placed): void {
    const { type, payload, isSource, noResolve } = placed.rule;
    const isAboutSource = isSource || type === 'SRC-IP-CIDR';
    (isAboutSource ? this.#sources : this.#targets).add(payload, placed);
    if (isAboutSource || noResolve || this.#asksForAddress) return;
    this.#asksForAddress = true;
    this.#others.push({ ...placed, ...simple, test: () => false, needsAddress: () => true });
  }

  /** `lookUp` sets the subject's IP address; it is called at the first rule that needs one. */
  async find(subject: Subject, lookUp: (subject: Subject) => Promise<void>): Promise<Rule | null> {
    let best = earliest(this.#inTables(subject));
    let next = 0;
    const search = (): Rule | null | typeof needsLookup => {
      for (; next < this.#others.length; next++) {
        const { place, rule, test, needsAddress } = this.#others[next]!;
        if (best && best.place < place) break;
        if (subject.address === undefined && needsAddress()) return needsLookup;
        if (test(subject)) return rule;
      }
      return best?.rule ?? null;
    };
    const tooSlow = () => {
      const { type, payload } = this.#others[next]!.rule;
      return `the rule "${type},${payload}" takes too long`;
    };
    const isSlow = this.ways(best?.place) > maxWays;
    const searchInTime = () => (isSlow ? withTimeLimit(timeLimit, search, tooSlow) : search());
    const found = searchInTime();
    if (found !== needsLookup) return found;
    await lookUp(subject);
    // Earlier IP rules were evaluated before the lookup and must not match now.
    const { place } = this.#others[next]!;
    best = earliest(this.#inTables(subject).filter((each) => each.place >= place));
    return searchInTime() as Rule | null;
  }

  /** Whether any of the rules matches. */
  matches(subject: Subject): boolean {
    return this.#inTables(subject).length > 0 || this.#others.some(({ test }) => test(subject));
  }

  needsAddress(): boolean {
    return this.#others.some(({ needsAddress }) => needsAddress());
  }

  hasData(): boolean {
    return this.#others.every(({ hasData }) => hasData());
  }

  /**
   * The rules before the catch-all that might have matched, were they supported and their data not missing: the first one
   * for each target.
   */
  undecided(host: string): ReadonlyMap<string, Rule> {
    const catchAll = this.#others.find(({ rule }) => rule.type === 'MATCH')!;
    // Rules with `no-resolve` also match names whose address an earlier rule has looked up.
    const lookup = isIP(host) ? 0 : (this.#others.find((each) => this.#mayLookUp(each))?.place ?? Infinity);
    const missing = this.#others.filter(
      ({ place, rule, hasData }) => !hasData() && (place >= lookup || !this.#isAboutAddress(rule)),
    );
    // An unsupported one would send all names to its target for good, and not just until its list is there.
    const unsupported = [...this.#skipped.values()].filter(
      ({ rule }) => isIP(host) || !this.#isAboutAddress(rule),
    );
    const found = new Map<string, Rule>();
    for (const { place, rule } of [...missing, ...unsupported])
      if (place < catchAll.place && !found.has(rule.target)) found.set(rule.target, rule);
    return found;
  }

  /** Whether a rule looks up the address of a name, or might if its list were loaded. */
  #mayLookUp({ rule, needsAddress, hasData }: Placed & Condition): boolean {
    return (
      needsAddress() || (!hasData() && resolves(rule) && this.#data.behaviorOf?.(rule.payload) !== 'domain')
    );
  }

  /** Whether a rule only matches an IP address, and does not look it up. */
  #isAboutAddress({ type, payload, noResolve, isSource }: Rule): boolean {
    const isRangeSet = type === 'RULE-SET' && this.#data.behaviorOf?.(payload) === 'ipcidr';
    return noResolve && !isSource && (isRangeSet || /^(GEOIP|IP-)/.test(type));
  }

  /** The sum of `waysToMatch` for all patterns in the rules before a place. */
  ways(end = Infinity): number {
    return this.#others.reduce((sum, { place, ways }) => (place < end ? sum + ways() : sum), 0);
  }

  #inTables({ host, source, address }: Subject): Placed[] {
    const byAddress = address ? this.#targets.find(address) : [];
    return [...this.#names.find(host), ...this.#sources.find(source.host), ...byAddress];
  }
}

const earliest = (found: readonly Placed[]): Placed | null =>
  found.reduce<Placed | null>((best, each) => (best && best.place < each.place ? best : each), null);

const needsLookup = Symbol('needs lookup');

/** Timeout for matching the rules against one request, in milliseconds. On timeout the request fails. */
const timeLimit = 500;
/** Below this many `waysToMatch` a search takes a few milliseconds at worst, and needs no time limit. */
const maxWays = 20_000;

/** Longer patterns could keep the core busy for seconds. */
const maxPatternLength = 50_000;

const rangeTypes = new Set(['IP-CIDR', 'IP-CIDR6', 'SRC-IP-CIDR']);
/** Unsupported rules about the client's program, user or network: no request that arrives here has any of these. */
function isAboutClient({ type, payload }: Rule): boolean {
  if (type !== 'AND') return /^(DSCP|IN-|PROCESS-|SRC-|UID|NETWORK,udp$)/i.test(`${type},${payload}`);
  try {
    return conditionsIn(payload).some(isAboutClient);
  } catch {
    return false;
  }
}
const resolves = (rule: Rule) => !rule.noResolve && !rule.isSource;

function conditionOf(rule: Rule, sources: Sources): Condition {
  if (!Object.hasOwn(conditions, rule.type)) throw new Error(`${rule.type} is not supported by this core`);
  const made = conditions[rule.type]!(rule, sources);
  return { ...simple, ...(typeof made === 'function' ? { test: made } : made) };
}

/** What most conditions have in common. */
const simple = { needsAddress: () => false, ways: () => 0, hasData: () => true };

type Test = Condition['test'];
type Made = Test | (Partial<Condition> & { test: Test });

/** The conditions of the rule types that are not indexed in a table. */
const conditions: Readonly<Record<string, (rule: Rule, sources: Sources) => Made>> = {
  'DOMAIN-REGEX'({ payload }) {
    // No time limit interrupts the compilation, which the first match starts.
    if (payload.length > maxPatternLength) throw new Error('its pattern is too long');
    // All patterns ignore case.
    const source = payload.replaceAll('(?i)', '');
    const pattern = new RegExp(source, 'i');
    const ways = waysToMatch(source);
    return { test: ({ host }) => pattern.test(host), ways: () => ways };
  },
  GEOIP(rule, { countryOf, hasCountries = () => true }) {
    const country = rule.payload.toUpperCase();
    // Some profiles also name companies here, for which there is no database.
    if (!/^([A-Z]{2}|LAN)$/.test(country)) throw new Error(`"${rule.payload}" is not a country`);
    const isThere = country === 'LAN' ? isPrivate : (address: string) => countryOf(address) === country;
    return {
      needsAddress: () => resolves(rule),
      hasData: () => country === 'LAN' || hasCountries(),
      test(subject) {
        const address = rule.isSource ? subject.source.host : subject.address;
        return !!address && isThere(address);
      },
    };
  },
  'DST-PORT': ({ payload }) => inPorts(payload, ({ port }) => port),
  'SRC-PORT': ({ payload }) => inPorts(payload, ({ source }) => source.port),
  'IN-PORT': ({ payload }) => inPorts(payload, ({ inPort }) => inPort),
  'IN-TYPE'({ payload }) {
    const kinds = payload.toUpperCase().split('/');
    return ({ kind }) => kinds.includes(kind) || (kind === 'SOCKS5' && kinds.includes('SOCKS'));
  },
  NETWORK({ payload }) {
    const isTcp = payload.toLowerCase() === 'tcp';
    return () => isTcp;
  },
  'RULE-SET'(rule, { ruleSet }) {
    // Sets in sets could refer to each other, and be searched over and over.
    if (!ruleSet) throw new Error('a rule set cannot contain another one');
    return {
      needsAddress: () => resolves(rule) && (ruleSet(rule.payload)?.needsAddress() ?? false),
      ways: () => ruleSet(rule.payload)?.ways() ?? 0,
      hasData: () => ruleSet(rule.payload) !== null,
      test(subject) {
        const compared = rule.isSource ? { ...subject, host: '', address: subject.source.host } : subject;
        return ruleSet(rule.payload)?.matches(compared) ?? false;
      },
    };
  },
  AND: logical((parts, subject) => parts.every((part) => part.matches(subject))),
  OR: logical((parts, subject) => parts.some((part) => part.matches(subject))),
  NOT: logical(([part], subject) => part!.hasData() && !part!.matches(subject)),
  MATCH: () => () => true,
};

/** Builds AND, OR and NOT rules. One invalid condition invalidates the whole rule. */
function logical(combine: (parts: readonly RuleList[], subject: Subject) => boolean) {
  return ({ payload }: Rule, sources: Sources): Made => {
    const fail = (_rule: Rule, reason: string) => {
      throw new Error(reason);
    };
    const parts = conditionsIn(payload).map((rule) => new RuleList([rule], sources, fail));
    return {
      needsAddress: () => parts.some((part) => part.needsAddress()),
      ways: () => parts.reduce((sum, part) => sum + part.ways(), 0),
      hasData: () => parts.every((part) => part.hasData()),
      test: (subject) => combine(parts, subject),
    };
  };
}

/** Ports are given as "80", "8000-9000" or several of these separated by slashes. */
function inPorts(payload: string, portOf: (subject: Subject) => number): Test {
  const spans = payload.split('/').map((span) => {
    const [from = NaN, to = from] = span.split('-').map(Number);
    if (!(from <= to)) throw new Error(`${payload} is not a port`);
    return { from, to };
  });
  return (subject) => spans.some(({ from, to }) => from <= portOf(subject) && portOf(subject) <= to);
}
