/** The rule list: finds the first rule that a request meets. */
import { isPrivate } from './address.ts';
import { conditionsIn, type Rule } from './rule-line.ts';
import { addressFor, needsLookup, tableFor, type Step, type Subject } from './rule-tables.ts';

/** What rules ask for outside of the request. */
export interface Sources {
  countryOf: (address: string) => string | null;
  /** The content of a rule provider; null while it has none. */
  ruleSet: (name: string) => RuleList | null;
}

/**
 * Keeps the rules as steps in list order, where one step can hold several neighbours. That order
 * decides which rule wins. The same class serves the main list, through `find`, and rule sets
 * nested in it, through `matches`.
 */
export class RuleList {
  readonly #steps: Step[] = [];
  /**
   * Counts the skipped rules, too.
   */
  readonly size: number;

  /** Rules that cannot be understood match nothing, and are handed to `skipped` with the reason. */
  constructor(rules: readonly Rule[], sources: Sources, skipped: (rule: Rule, reason: string) => void) {
    this.size = rules.length;
    for (const rule of rules) {
      try {
        // Only the last step is offered the rule: joining an earlier one would move it ahead of
        // the rules between. DOMAIN, DOMAIN-SUFFIX, DST-PORT, DOMAIN thus become three steps.
        if (!this.#steps.at(-1)?.take?.(rule)) this.#steps.push(stepFor(rule, sources));
      } catch (error) {
        skipped(rule, (error as Error).message);
      }
    }
  }

  /** `lookUp` fills in the address of the subject; it is called at the first rule that asks for it. */
  async find(subject: Subject, lookUp: (subject: Subject) => Promise<void>): Promise<Rule | null> {
    for (const step of this.#steps) {
      // Null is the result of a lookup that found nothing, so only undefined starts one. A request
      // that an earlier step decides needs none.
      if (subject.address === undefined && step.needsAddress()) await lookUp(subject);
      const rule = step.find(subject);
      if (rule) return rule;
    }
    return null;
  }

  needsAddress(): boolean {
    return this.#steps.some((step) => step.needsAddress());
  }

  /**
   * Cannot wait for a lookup, so the caller consults `needsAddress` first. While the address is
   * undefined, rules on the target's address match nothing.
   */
  matches(subject: Subject): boolean {
    return this.#steps.some((step) => step.find(subject));
  }
}

function stepFor(rule: Rule, sources: Sources): Step {
  const table = tableFor(rule);
  if (table) return table;
  // A plain index would also find inherited keys such as "constructor".
  if (!Object.hasOwn(conditions, rule.type)) throw new Error(`${rule.type} is not supported by this core`);
  // Payloads are parsed here, once, so that a bad pattern or port throws while the list is built,
  // not during a request.
  const condition = conditions[rule.type]!(rule, sources);
  const { test, needsAddress = () => false } =
    typeof condition === 'function' ? { test: condition } : condition;
  return { needsAddress, find: (subject) => (test(subject) ? rule : null) };
}

type Test = (subject: Subject) => boolean;
interface Condition {
  test: Test;
  /**
   * A function, because the answer for a rule set changes when its provider loads.
   */
  needsAddress?: () => boolean;
}

/** How each type of rule is tested, where it does not share a table. */
const conditions: Readonly<Record<string, (rule: Rule, sources: Sources) => Test | Condition>> = {
  'DOMAIN-KEYWORD'({ payload }) {
    // Only the word is lowered; the host must already be in lower case.
    const word = payload.toLowerCase();
    return ({ host }) => host.includes(word);
  },
  'DOMAIN-REGEX'({ payload }) {
    const pattern = new RegExp(payload, 'i');
    return ({ host }) => pattern.test(host);
  },
  GEOIP(rule, { countryOf }) {
    const country = rule.payload.toUpperCase();
    const isThere = country === 'LAN' ? isPrivate : (address: string) => countryOf(address) === country;
    return {
      needsAddress: () => needsLookup(rule),
      test(subject) {
        const address = addressFor(rule, subject);
        // Without an address the test is false, which a surrounding NOT turns into a match.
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
    // The request is not consulted: "tcp" matches all of them, any other payload none.
    const isTcp = payload.toLowerCase() === 'tcp';
    return () => isTcp;
  },
  'RULE-SET': (rule, { ruleSet }) => ({
    needsAddress: () => needsLookup(rule) && (ruleSet(rule.payload)?.needsAddress() ?? false),
    test(subject) {
      // The source takes the target's place in a copy, so later rules still see the real target.
      // The empty host keeps the set's domain rules from matching the target's name.
      const compared = rule.isSource ? { ...subject, host: '', address: subject.source.host } : subject;
      return ruleSet(rule.payload)?.matches(compared) ?? false;
    },
  }),
  AND: logical((parts, subject) => parts.every((part) => part.find(subject))),
  OR: logical((parts, subject) => parts.some((part) => part.find(subject))),
  NOT: logical((parts, subject) => !parts[0]?.find(subject)),
  MATCH: () => () => true,
};

function logical(combine: (parts: readonly Step[], subject: Subject) => boolean) {
  return ({ payload }: Rule, sources: Sources): Condition => {
    // A part that is not supported throws, which drops the whole rule instead of testing it with
    // fewer conditions.
    const parts = conditionsIn(payload).map((rule) => stepFor(rule, sources));
    return {
      // One such part is enough, since `test` cannot wait: AND of DST-PORT 443 and IP-CIDR causes
      // a lookup even for port 80.
      needsAddress: () => parts.some((part) => part.needsAddress()),
      test: (subject) => combine(parts, subject),
    };
  };
}

/** Ports are given as "80", "8000-9000" or several of these between slashes. */
function inPorts(payload: string, portOf: (subject: Subject) => number): Test {
  const spans = payload.split('/').map((span) => {
    const [from = NaN, to = from] = span.split('-').map(Number);
    // Negated so that NaN fails, too: "abc" is refused like "90-80", while "80" becomes 80 to 80.
    if (!(from <= to)) throw new Error(`${payload} is not a port`);
    return { from, to };
  });
  return (subject) => spans.some(({ from, to }) => from <= portOf(subject) && portOf(subject) <= to);
}
