/** Checks the references between the parts of a configuration. */
import { writeJson } from '../../values/exact-json.ts';
import type { Rule } from '../../values/rule-line.ts';
import { readConfig, type Config, type Document, type GroupEntry } from './config.ts';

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
 * has renamed. Throws if requests that went through a proxy would go another way. `pins` are the selected members, by group.
 */
export function readUsable(document: Document, pins?: ReadonlyMap<string, string>): Usable {
  const complete = readConfig(document);
  checkNames(complete);
  const { config, problems } = resolveReferences(complete, pins);
  const fatal = problems.filter(({ isFatal }) => isFatal);
  if (fatal.length > 0) throw new Error(fatal.map(({ text }) => text).join('; '));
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

/** Throws on the first duplicate name or cycle. */
function checkNames({ proxies, groups }: Config): void {
  // Profiles may define a REJECT-DROP of their own.
  const names = new Set<string>(builtIn.filter((name) => name !== 'REJECT-DROP'));
  for (const { name } of [...proxies, ...groups]) {
    if (names.has(name)) throw new Error(`the name "${name}" is used twice`);
    names.add(name);
  }
  if (proxies.some(({ name }) => name === globalGroup))
    throw new Error(`the name "${globalGroup}" is used twice`);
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

/** What groups and rules can name. */
export const knownNames = ({ proxies, groups }: Config): ReadonlySet<string> =>
  new Set([...builtIn, globalGroup, ...[...proxies, ...groups].map(({ name }) => name)]);

/**
 * Returns a problem for each dangling reference, and the configuration without the rules that have one. Groups keep the
 * names of missing members, since it matters which member comes first.
 */
function resolveReferences(config: Config, pins?: ReadonlyMap<string, string>) {
  const { proxyProviders, ruleProviders } = config;
  const known = knownNames(config);
  const groupsByName = new Map(config.groups.map((group) => [group.name, group]));
  const endOf = findEnds(config, known, groupsByName);
  const problems: Problem[] = [];

  // Remembered, because groups may lead to each other in many ways.
  const lost = new Map<string, boolean>();
  const isLost = (name: string): boolean => {
    const group = groupsByName.get(name);
    if (!group || endOf(name) === 'proxy') return !known.has(name);
    // Requests use the selected member, or else the first one.
    const isThere = (member = '') => group.proxies.includes(member) && !isLost(member);
    if (!lost.has(name)) lost.set(name, !isThere(pins?.get(name)) && !isThere(group.proxies[0]));
    return lost.get(name)!;
  };
  // What nobody uses stops nobody.
  const hasLostProxy = config.rules.some(({ target }) => groupsByName.has(target) && isLost(target));

  for (const { name, proxies, use } of config.groups) {
    const missing = [
      ...proxies.filter((member) => !known.has(member)).map((member) => `"${member}"`),
      ...use.filter((provider) => !proxyProviders.has(provider)).map((provider) => `provider "${provider}"`),
    ];
    for (const [place, what] of missing.entries())
      problems.push({
        text: `proxy group "${name}": ${what} not found`,
        isFatal: hasLostProxy && place === 0 && isLost(name),
      });
  }

  const problemOf = ({ type, payload, target }: Rule) => {
    if (!target) return 'the target is missing';
    // Nobody needs the targets of sub-rules, which this core does not evaluate.
    if (type !== 'SUB-RULE' && !known.has(target)) return `"${target}" not found`;
    if (type === 'RULE-SET' && !ruleProviders.has(payload)) return `rule provider "${payload}" not found`;
    return null;
  };
  const rules = config.rules.filter((rule) => !problemOf(rule));
  const catchAll = rules.find(({ type }) => type === 'MATCH');
  // Without the rule, its requests would leave directly, or there would be no catch-all.
  const isNeeded = ({ type, target }: Rule) =>
    catchAll ? endOf(catchAll.target) === 'direct' && endOf(target) === 'proxy' : type === 'MATCH';
  // The first one is enough to say: there may be thousands.
  const needed = config.rules.find((rule) => rule === catchAll || (problemOf(rule) && isNeeded(rule)));
  for (const rule of config.rules) {
    const problem = problemOf(rule);
    const line = [rule.type, rule.payload, rule.target].filter((part) => part !== '').join(',');
    if (problem) problems.push({ text: `rule "${line}": ${problem}`, isFatal: rule === needed });
  }
  return { config: { ...config, rules }, problems };
}

type End = 'proxy' | 'direct' | 'reject';

/** Returns a function that tells where requests for a name can end: in a proxy if there is one, or else directly. */
function findEnds(
  { proxies, proxyProviders }: Config,
  known: ReadonlySet<string>,
  groupsByName: ReadonlyMap<string, GroupEntry>,
) {
  const ends = new Map<string, End>([
    ...builtIn.map((name) => [name, name === 'DIRECT' ? 'direct' : 'reject'] as const),
    ...proxies.map(({ name, type }) => [name, type === 'direct' ? 'direct' : 'proxy'] as const),
  ]);
  const endOf = (name: string): End => {
    const group = groupsByName.get(name);
    // A missing name was that of a proxy, or of a group with some.
    if (ends.has(name) || !group) return ends.get(name) ?? 'proxy';
    const use = group.use.filter((provider) => proxyProviders.has(provider));
    const found = group.proxies.filter((member) => known.has(member)).map(endOf);
    if (includesOthers({ ...group, use })) found.push('proxy');
    const end = (['proxy', 'direct'] as const).find((each) => found.includes(each)) ?? 'reject';
    ends.set(name, end);
    return end;
  };
  return endOf;
}

/** Whether a group also has members that it does not name. */
export const includesOthers = ({ use, includeAll, includeAllProxies, includeAllProviders }: GroupEntry) =>
  use.length > 0 || includeAll || includeAllProxies || includeAllProviders;
