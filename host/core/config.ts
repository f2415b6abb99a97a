/** Parses the core's configuration document into records, with defaults for unset keys. */
import {
  anyBool,
  anyInt,
  anyList,
  anyMap,
  anyText,
  hostMap,
  ruleLines,
} from '../../values/profile-fields.ts';
import { choice, json, kebab, map, ReadError, record, type Of } from '../../values/record.ts';
import { readRule, type Rule } from '../../values/rule-line.ts';
import { readYaml } from '../../values/yaml.ts';
import { LogLevel } from './log.ts';

/** Settings that can change at run time. Parsed leniently, since the app overwrites a profile's values. */
export const Settings = record(
  'RunningSettings',
  {
    mixedPort: anyInt.lenient(0),
    port: anyInt.lenient(0),
    socksPort: anyInt.lenient(0),
    redirPort: anyInt.lenient(0),
    tproxyPort: anyInt.lenient(0),
    allowLan: anyBool.lenient(false),
    mode: choice('RoutingMode', ['rule', 'global', 'direct']).lenient('rule'),
    logLevel: LogLevel.lenient('info'),
    ipv6: anyBool.lenient(true),
    unifiedDelay: anyBool.lenient(false),
    findProcessMode: anyText.lenient(''),
    keepAliveInterval: anyInt.lenient(0),
    externalController: anyText.lenient(''),
    globalUa: anyText.lenient(''),
    geoxUrl: anyMap(anyText).lenient(new Map()),
    hosts: hostMap.or(new Map()),
  },
  kebab,
);
export type Settings = Of<typeof Settings>;

export const GroupEntry = record(
  'GroupEntry',
  {
    name: anyText,
    type: choice('GroupKind', ['select', 'url-test', 'fallback', 'load-balance', 'relay']),
    proxies: anyList(anyText).or([]),
    /** Names of providers. */
    use: anyList(anyText).or([]),
    includeAll: anyBool.or(false),
    includeAllProxies: anyBool.or(false),
    includeAllProviders: anyBool.or(false),
    filter: anyText.or(''),
    excludeFilter: anyText.or(''),
    excludeType: anyText.or(''),
    url: anyText.or(''),
    /** Interval of the automatic delay tests, in seconds. */
    interval: anyInt.lenient(300),
    /** A url-test group changes only to a member that is faster by more than this, in milliseconds. */
    tolerance: anyInt.lenient(50),
    hidden: anyBool.or(false),
    icon: anyText.or(''),
  },
  kebab,
);
export type GroupEntry = Of<typeof GroupEntry>;

export const ProviderEntry = record('ProviderEntry', {
  type: choice('ProviderSource', ['http', 'file', 'inline']),
  url: anyText.or(''),
  path: anyText.or(null),
  /** Seconds between downloads; 0 means a day. */
  interval: anyInt.lenient(0),
  /** For rule providers: domain, ipcidr or classical. */
  behavior: anyText.or('classical'),
  format: anyText.or('yaml'),
  payload: anyList(json).or([]),
  /** Options for each of its proxies. */
  override: json.or(null),
});
export type ProviderEntry = Of<typeof ProviderEntry>;

export interface ProxyEntry {
  name: string;
  type: string;
  /** The raw entry from the document; each type has its own keys. */
  options: Readonly<Record<string, unknown>>;
}

export interface Config {
  settings: Settings;
  proxies: readonly ProxyEntry[];
  groups: readonly GroupEntry[];
  proxyProviders: ReadonlyMap<string, ProviderEntry>;
  ruleProviders: ReadonlyMap<string, ProviderEntry>;
  rules: readonly Rule[];
  /** What the rules before the catch-all send requests to, the most frequent first, and then the last. */
  targets: readonly string[];
}

export type Document = Readonly<Record<string, unknown>>;

/** Parses YAML whose root must be a map. */
export function readDocument(source: string): Document {
  let document: unknown;
  try {
    document = readYaml(source);
  } catch (error) {
    // The remaining lines of the message are a source excerpt.
    throw new Error(`not readable: ${(error as Error).message.split('\n')[0]}`);
  }
  if (document === null) throw new Error('the configuration is empty');
  if (typeof document !== 'object' || Array.isArray(document))
    throw new Error('this is not a configuration: it has no keys');
  return document as Document;
}

/** Maps that this core does not use, but the app does. */
const unusedMaps = ['dns', 'tun', 'profile', 'sub-rules'];

export function readConfig(document: Document): Config {
  for (const key of unusedMaps) entriesOf(key, document[key]);
  entriesOf('sniff', entriesOf('sniffer', document.sniffer).get('sniff'));
  return {
    settings: readPart('settings', () => Settings.read(document)),
    proxies: readProxies(document.proxies),
    groups: itemsOf('proxy-groups', document['proxy-groups']).map((entry, i) =>
      readPart(placeOf('proxy group', entry, i), () => GroupEntry.read(entry)),
    ),
    proxyProviders: readProviders('proxy', document['proxy-providers']),
    ruleProviders: readProviders('rule', document['rule-providers']),
    ...readRules(document),
  };
}

/**
 * This core evaluates no sub-rules. To show where their requests may have been meant to go, a SUB-RULE becomes one rule for
 * each target in its list that no earlier one has. Thousands of them may share a list, so it is never copied.
 */
function readRules(document: Document): Pick<Config, 'rules' | 'targets'> {
  const lines = readPart('rules', () => ruleLines.read(document.rules ?? [])).map(readRule);
  const subRules = Array.from(entriesOf('sub-rules', document['sub-rules']));
  const lists = new Map(subRules.map(([name, list]) => [name, targetsIn(list)]));
  const named = lines.map(({ type, target }) => (type === 'SUB-RULE' ? (lists.get(target) ?? []) : target));
  const seen = new Set<unknown>();
  const isNew = (each: unknown) => seen.size < seen.add(each).size;
  const rules = lines.flatMap((rule, i) => {
    const list = named[i]!;
    if (typeof list === 'string') return [rule];
    const added = isNew(list) ? list.filter(isNew) : [];
    return (added.length > 0 ? added : ['REJECT']).map((target) => ({ ...rule, target }));
  });
  const end = lines.findIndex(({ type }) => type === 'MATCH');
  return { rules, targets: mostUsedFirst(named.slice(0, end)) };
}

function targetsIn(list: unknown): readonly string[] {
  const rules = Array.isArray(list) ? list.map((line) => readRule(String(line))) : [];
  return rules.filter(({ type }) => type !== 'SUB-RULE').map(({ target }) => target);
}

/** Of equal ones the last comes first, because rules for single sites come before the general ones. */
function mostUsedFirst(named: readonly (string | readonly string[])[]): string[] {
  const uses = new Map<string | readonly string[], number>();
  for (const each of named.toReversed()) uses.set(each, (uses.get(each) ?? 0) + 1);
  const counts = new Map<string, number>();
  for (const [each, times] of uses)
    for (const target of [each].flat().toReversed()) counts.set(target, (counts.get(target) ?? 0) + times);
  return Array.from(counts.keys()).toSorted((a, b) => counts.get(b)! - counts.get(a)!);
}

export function readProxies(value: unknown): ProxyEntry[] {
  return itemsOf('proxies', value).map((entry, i) =>
    readPart(placeOf('proxy', entry, i), () => {
      const options = Object.fromEntries(map(json).read(entry));
      return { name: named.name(options), type: named.type(options), options };
    }),
  );
}

const named = {
  name: (options: Document) => anyText.read(options.name ?? missing('name')),
  type: (options: Document) => anyText.read(options.type ?? missing('type')),
};

function missing(key: string): never {
  throw new Error(`"${key}" is missing`);
}

function readProviders(kind: string, value: unknown): Map<string, ProviderEntry> {
  return new Map(
    Array.from(entriesOf(`${kind}-providers`, value), ([name, entry]) => [
      name,
      readPart(`${kind} provider "${name}"`, () => ProviderEntry.read(entry)),
    ]),
  );
}

const itemsOf = (key: string, value: unknown) => readPart(key, () => anyList(json).read(value ?? []));
const entriesOf = (key: string, value: unknown) => readPart(key, () => anyMap(json).read(value ?? {}));

function placeOf(what: string, entry: unknown, index: number): string {
  const name = (entry as Document | null)?.name;
  return typeof name === 'string' ? `${what} "${name}"` : `${what} ${index + 1}`;
}

/** Prefixes any error from `read` with its location in the document. */
export function readPart<T>(place: string, read: () => T): T {
  try {
    return read();
  } catch (error) {
    throw new Error(`${place}: ${error instanceof ReadError ? String(error) : (error as Error).message}`);
  }
}
