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
    rules: readPart('rules', () => ruleLines.read(document.rules ?? []))
      .map(readRule)
      .flatMap((rule) => (rule.type === 'SUB-RULE' ? withSubRules(rule, document) : [rule])),
  };
}

/** This core evaluates no sub-rules. One rule for each of their targets shows where the traffic was to go. */
function withSubRules(rule: Rule, document: Document): Rule[] {
  const lines = entriesOf('sub-rules', document['sub-rules']).get(rule.target);
  const rules = Array.isArray(lines) ? lines.map((line) => readRule(String(line))) : [];
  return rules.filter(({ type }) => type !== 'SUB-RULE').map(({ target }) => ({ ...rule, target }));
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
