/** Whether everything that a configuration names is there. */
import { pattern, type Config, type GroupEntry } from './config.ts';
import type { Rule } from './rules/rule-line.ts';

/** Names that every configuration knows without declaring them. */
export const builtIn = ['DIRECT', 'REJECT', 'PASS', 'COMPATIBLE'] as const;
export const globalGroup = 'GLOBAL';

/** Throws the first fault of proxies and groups. */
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
  checkCircles(groups);
}

/** A group that contains itself would never come to a proxy. */
function checkCircles(groups: readonly GroupEntry[]): void {
  const membersOf = new Map<string, readonly string[]>([
    // It holds all groups, unless the configuration declares it.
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

/** What a rule names and the configuration lacks; null when all is there. */
export function missingIn(config: Config): (rule: Rule) => string | null {
  const targets = new Set([
    ...builtIn,
    globalGroup,
    ...config.proxies.map(({ name }) => name),
    ...config.groups.map(({ name }) => name),
  ]);
  return ({ type, payload, target }) => {
    // The target of these is another list of rules.
    if (type !== 'SUB-RULE' && !targets.has(target)) return `"${target}" not found`;
    if (type === 'RULE-SET' && !config.ruleProviders.has(payload))
      return `rule provider "${payload}" not found`;
    return null;
  };
}
