/** The content of a rule provider, in its three formats: domain, ipcidr and classical. */
import { setImmediate } from 'node:timers/promises';
import { readCondition, type Rule } from '../../../values/rule-line.ts';
import { NameTable } from './name-table.ts';
import { RuleList, type Sources, type Subject } from './rules.ts';

/** Keeps domains apart from the other rules: without a rule for each, a million of them need a third of the memory. */
export class RuleSet extends RuleList {
  override readonly size: number;
  readonly #names: NameTable<true>;

  constructor(size: number, names: NameTable<true>, others: readonly RuleList[], sources: Sources) {
    const references = others.map((_, i) => readCondition(`RULE-SET,${i}`));
    super(references, { ...sources, ruleSet: (i) => others[Number(i)]! }, () => {});
    this.size = size;
    this.#names = names;
  }

  override matches(subject: Subject): boolean {
    return this.#names.find(subject.host).length > 0 || super.matches(subject);
  }
}

/** So many rules are indexed in less than a second, even on a busy computer. */
const maxListSize = 50_000;

/** Pauses after each portion of the lines, so that the core can respond. */
export async function readRuleSet(
  behavior: string,
  portions: Iterable<readonly string[]>,
  sources: Sources,
): Promise<RuleSet> {
  const read = behavior === 'domain' ? readName : behavior === 'ipcidr' ? readRange : readCondition;
  const names = new NameTable<true>();
  const others: Rule[] = [];
  const lists: RuleList[] = [];
  const indexOthers = () => lists.push(new RuleList(others.splice(0), sources, () => {}));
  let size = 0;
  for (const portion of portions) {
    size += portion.length;
    for (const rule of portion.map((line) => read(line.trim()))) {
      if (rule.type === 'DOMAIN') names.addName(rule.payload, true);
      else if (rule.type === 'DOMAIN-SUFFIX') names.addSuffix(rule.payload, true);
      else others.push(rule);
    }
    if (others.length >= maxListSize) indexOthers();
    await setImmediate();
  }
  indexOthers();
  return new RuleSet(size, names, lists, sources);
}

const readRange = (line: string) => readCondition(`IP-CIDR,${line}`);

/** "+.x" matches x and its subdomains, ".x" only the subdomains, and "*" one label. */
function readName(line: string): Rule {
  if (line.startsWith('+.')) return nameRule('DOMAIN-SUFFIX', line.slice(2));
  if (!line.startsWith('.') && !line.includes('*')) return nameRule('DOMAIN', line);
  const pattern = line
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '[^.]+')
    .replace(/^\\\./, '.+\\.');
  return nameRule('DOMAIN-REGEX', `^${pattern}$`);
}

const nameRule = (type: string, payload: string): Rule => ({ ...readCondition(type), payload });
