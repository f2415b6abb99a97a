/** Checks the references between the parts of a configuration. */
import { writeJson } from '../../values/exact-json.ts';
import type { Rule } from '../../values/rule-line.ts';
import { readConfig, type Config, type Document, type GroupEntry } from './config.ts';
import { filterPattern } from './filter-pattern.ts';

/** Names that every configuration knows without declaring them. */
export const builtIn = ['DIRECT', 'REJECT', 'REJECT-DROP', 'PASS', 'COMPATIBLE'] as const;
export const globalGroup = 'GLOBAL';

const profileKeys = ['proxies', 'proxy-providers', 'proxy-groups', 'rules'];

/** Throws when a profile cannot be used, for example because a server sent an error message in its place. */
export function checkProfile(document: Document): Config {
  if (!profileKeys.some((key) => key in document))
    throw new Error('this is not a profile: it has neither proxies nor rules');
  const config = readConfig(document);
  checkNames(config);
  const [problem] = resolveReferences(config).problems;
  if (problem) throw new Error(problem.text);
  checkJson(document);
  return config;
}

/** The app gets the profile as JSON, which cannot represent everything that YAML can. */
function checkJson(document: Document): void {
  try {
    writeJson(document);
  } catch {
    throw new Error('this configuration cannot be handed over');
  }
}

interface Usable {
  config: Config;
  /** Describes what is missing in `config`, or is empty. */
  leftOut: string;
  /** All rules, also those that `config` lacks. */
  rules: readonly Rule[];
}

/**
 * Reads a configuration without its dangling references: the user's groups and rules may name a proxy that the provider
 * has renamed. Throws if a group would be left without a proxy, or traffic without a rule that sends it to one.
 */
export function readUsable(document: Document): Usable {
  const complete = readConfig(document);
  checkNames(complete);
  const { config, problems } = resolveReferences(complete);
  const fatal = problems.find(({ isFatal }) => isFatal);
  if (fatal) throw new Error(fatal.text);
  const leftOut = problems.length > 0 ? `Left out: ${listed(problems)}` : '';
  return { config, leftOut, rules: complete.rules };
}

interface Problem {
  text: string;
  /** Whether the configuration cannot do without the reference. */
  isFatal: boolean;
}

const maxListed = 3;

function listed(problems: readonly Problem[]): string {
  const texts = problems.slice(0, maxListed).map(({ text }) => text);
  const more = problems.length - texts.length;
  return texts.join('; ') + (more > 0 ? `; and ${more} more` : '');
}

/** Throws on the first duplicate name, invalid filter or cycle. */
function checkNames({ proxies, groups }: Config): void {
  // Profiles may define a REJECT-DROP of their own.
  const names = new Set<string>(builtIn.filter((name) => name !== 'REJECT-DROP'));
  for (const { name } of [...proxies, ...groups]) {
    if (names.has(name)) throw new Error(`the name "${name}" is used twice`);
    names.add(name);
  }
  if (proxies.some(({ name }) => name === globalGroup))
    throw new Error(`the name "${globalGroup}" is used twice`);
  for (const { filter, excludeFilter } of groups) [filter, excludeFilter].forEach(filterPattern);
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
  const path = new Set<string>();
  const visit = (name: string) => {
    if (path.has(name)) throw new Error(`proxy group "${name}" contains itself`);
    const members = membersOf.get(name);
    if (!members || done.has(name)) return;
    path.add(name);
    members.forEach(visit);
    path.delete(name);
    done.add(name);
  };
  for (const { name } of groups) visit(name);
}

/** Returns the configuration without its dangling references, and a problem for each of them. */
function resolveReferences(config: Config): { config: Config; problems: Problem[] } {
  const { proxyProviders, ruleProviders } = config;
  const targets = new Set([
    ...builtIn,
    globalGroup,
    ...config.proxies.map(({ name }) => name),
    ...config.groups.map(({ name }) => name),
  ]);
  const problems: Problem[] = [];

  const groups = config.groups.map((group) => {
    const proxies = group.proxies.filter((name) => targets.has(name));
    const use = group.use.filter((name) => proxyProviders.has(name));
    return { ...group, proxies, use, isFirstGone: proxies[0] !== group.proxies[0] };
  });
  const endsOf = findEnds({ ...config, groups });
  for (const { name, proxies, use } of config.groups) {
    const missing = [
      ...proxies.filter((member) => !targets.has(member)).map((member) => `"${member}"`),
      ...use.filter((provider) => !proxyProviders.has(provider)).map((provider) => `provider "${provider}"`),
    ];
    for (const what of missing)
      problems.push({ text: `proxy group "${name}": ${what} not found`, isFatal: !endsOf(name).hasProxy });
  }

  const problemOf = ({ type, payload, target }: Rule) => {
    if (!target) return 'the target is missing';
    // Nobody needs the targets of sub-rules, which this core does not evaluate.
    if (type !== 'SUB-RULE' && !targets.has(target)) return `"${target}" not found`;
    if (type === 'RULE-SET' && !ruleProviders.has(payload)) return `rule provider "${payload}" not found`;
    return null;
  };
  const rules = config.rules.filter((rule) => !problemOf(rule));
  const catchAll = rules.find(({ type }) => type === 'MATCH');
  // What no rule matches is rejected.
  const rest = endsOf(catchAll?.target ?? 'REJECT');
  let isReached = true;
  for (const rule of config.rules) {
    const { type, payload, target } = rule;
    const problem = problemOf(rule);
    const line = [type, payload, target].filter((part) => part !== '').join(',');
    const leaksWithout = isReached && rest.isDirect && !rest.hasProxy && endsOf(target).hasProxy;
    const isFatal = leaksWithout || (type === 'MATCH' && !catchAll);
    if (problem) problems.push({ text: `rule "${line}": ${problem}`, isFatal });
    isReached &&= rule !== catchAll;
  }
  return { config: { ...config, groups, rules }, problems };
}

interface Ends {
  hasProxy: boolean;
  isDirect: boolean;
}

/** Returns a function that tells where traffic for a name can end: in a proxy, or directly at its target. */
function findEnds({ proxies, groups }: Pick<Config, 'proxies' | 'groups'>): (name: string) => Ends {
  const direct = ['DIRECT', ...proxies.filter(({ type }) => type === 'direct').map(({ name }) => name)];
  const known = new Map<string, Ends>([
    ...builtIn.map((name) => [name, { hasProxy: false, isDirect: false }] as const),
    ...direct.map((name) => [name, { hasProxy: false, isDirect: true }] as const),
  ]);
  const groupsByName = new Map(groups.map((group) => [group.name, group]));
  const endsOf = (name: string): Ends => {
    const found = known.get(name);
    if (found) return found;
    const group = groupsByName.get(name);
    // A missing name was that of a proxy or of a group with some.
    if (!group) return { hasProxy: true, isDirect: false };
    const { use, includeAll, includeAllProxies, includeAllProviders } = group;
    const includesOthers = use.length > 0 || includeAll || includeAllProxies || includeAllProviders;
    const ends = group.proxies.map(endsOf);
    const all = {
      hasProxy: includesOthers || ends.some(({ hasProxy }) => hasProxy),
      isDirect: ends.some(({ isDirect }) => isDirect),
    };
    known.set(name, all);
    return all;
  };
  return endsOf;
}
