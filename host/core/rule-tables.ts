/** Neighbouring rules on names, or on addresses, share a table: ten thousand of them take as long as a few. */
import { RangeTable } from './address.ts';
import type { ClientRequest } from './request.ts';
import type { Rule } from './rule-line.ts';

export interface Subject extends ClientRequest {
  /** The target's address; undefined while nobody has looked it up, null when it has none. */
  address: string | null | undefined;
}

/** One or more neighbouring rules that are tried together. */
export interface Step {
  /** Whether the target's address must be known before. */
  needsAddress(): boolean;
  find(subject: Subject): Rule | null;
  /** Takes a further rule in, if it can be tried together with these. */
  take?(rule: Rule): boolean;
}

/** The table that a rule can begin, if it belongs into one. */
export function tableFor(rule: Rule): Step | null {
  const table = isAboutName(rule) ? new DomainTable() : isAboutRange(rule) ? new AddressTable(rule) : null;
  table?.take(rule);
  return table;
}

const isAboutName = ({ type }: Rule) => type === 'DOMAIN' || type === 'DOMAIN-SUFFIX';
const isAboutRange = ({ type }: Rule) => ['IP-CIDR', 'IP-CIDR6', 'SRC-IP-CIDR'].includes(type);

interface Placed {
  place: number;
  rule: Rule;
}

function earliest(found: readonly (Placed | undefined)[]): Rule | null {
  let best: Placed | undefined;
  for (const each of found) if (each && (!best || each.place < best.place)) best = each;
  return best?.rule ?? null;
}

class DomainTable implements Step {
  readonly #names = new Map<string, Placed>();
  readonly #suffixes = new Map<string, Placed>();
  #count = 0;

  needsAddress(): boolean {
    return false;
  }

  take(rule: Rule): boolean {
    if (!isAboutName(rule)) return false;
    const table = rule.type === 'DOMAIN' ? this.#names : this.#suffixes;
    const name = rule.payload.toLowerCase();
    if (!table.has(name)) table.set(name, { place: this.#count++, rule });
    return true;
  }

  find({ host }: Subject): Rule | null {
    const found = [this.#names.get(host), this.#suffixes.get(host)];
    for (let dot = host.indexOf('.'); dot >= 0; dot = host.indexOf('.', dot + 1))
      found.push(this.#suffixes.get(host.slice(dot + 1)));
    return earliest(found);
  }
}

class AddressTable implements Step {
  readonly #ranges = new RangeTable<Placed>();
  readonly #first: Rule;
  #count = 0;

  constructor(first: Rule) {
    this.#first = first;
  }

  needsAddress(): boolean {
    return needsLookup(this.#first);
  }

  take(rule: Rule): boolean {
    const isAlike =
      isAboutSource(rule) === isAboutSource(this.#first) && rule.noResolve === this.#first.noResolve;
    if (!isAboutRange(rule) || !isAlike) return false;
    this.#ranges.add(rule.payload, { place: this.#count++, rule });
    return true;
  }

  find(subject: Subject): Rule | null {
    const address = addressFor(this.#first, subject);
    return address ? earliest(this.#ranges.find(address)) : null;
  }
}

const isAboutSource = (rule: Rule) => rule.isSource || rule.type.startsWith('SRC-');

export const needsLookup = (rule: Rule) => !rule.noResolve && !isAboutSource(rule);

export const addressFor = (rule: Rule, subject: Subject) =>
  isAboutSource(rule) ? subject.source.host : subject.address;
