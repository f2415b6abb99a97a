/** Checks the references between the parts of a configuration. */
import { pattern, type Config, type GroupEntry } from './config.ts';
import type { Rule } from './rules/rule-line.ts';

/** Names that every configuration knows without declaring them. */
export const builtIn = ['DIRECT', 'REJECT', 'PASS', 'COMPATIBLE'] as const;
export const globalGroup = 'GLOBAL';

/** Throws on the first duplicate name, unknown reference, invalid filter or cycle. */
export function checkNames({ proxies, groups, proxyProviders }: Config): void {
  const names = new Set<string>(builtIn);
  for (const { name } of [...proxies, ...groups]) {
    if (names.has(name)) throw new Error(`the name "${name}" is used twice`);
    names.add(name);
  }
  if (proxies.some(({ name }) => name === globalGroup))
    throw new Error(`the name "${globalGroup}" is used twice`);
  for (const group of groups) {
    const place = `proxy group "${group.name}"`;
    for (const member of group.proxies)
      if (!names.has(member) && member !== globalGroup) throw new Error(`${place}: "${member}" not found`);
    for (const provider of group.use)
      if (!proxyProviders.has(provider)) throw new Error(`${place}: provider "${provider}" not found`);
    for (const filter of [group.filter, group.excludeFilter]) pattern(filter);
  }
  checkCycles(groups);
}

/** A group that contains itself would never resolve to a proxy. */
function checkCycles(groups: readonly GroupEntry[]): void {
  const membersOf = new Map<string, readonly string[]>([
    // GLOBAL contains all groups, unless the configuration declares it.
    [globalGroup, groups.map(({ name }) => name)],
    ...groups.map(({ name, proxies }) => [name, proxies] as const),
  ]);
  const done = new Set<string>();
  const visit = (name: string, above: readonly string[]) => {
    if (above.includes(name)) throw new Error(`proxy group "${name}" contains itself`);
    const members = membersOf.get(name);
    if (!members || done.has(name)) return;
    for (const member of members) visit(member, [...above, name]);
    done.add(name);
  };
  for (const { name } of groups) visit(name, []);
}

/** Returns a function that describes a rule's dangling reference, or returns null if there is none. */
export function missingIn(config: Config): (rule: Rule) => string | null {
  const targets = new Set([
    ...builtIn,
    globalGroup,
    ...config.proxies.map(({ name }) => name),
    ...config.groups.map(({ name }) => name),
  ]);
  return ({ type, payload, target }) => {
    // The target of a SUB-RULE is another list of rules.
    if (type !== 'SUB-RULE' && !targets.has(target)) return `"${target}" not found`;
    if (type === 'RULE-SET' && !config.ruleProviders.has(payload))
      return `rule provider "${payload}" not found`;
    return null;
  };
}
