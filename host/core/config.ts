/** Parses the core's configuration document into records, with defaults for unset keys. */
import { readYaml } from '../../values/yaml.ts';
import {
  bool,
  choice,
  int,
  json,
  kebab,
  list,
  map,
  ReadError,
  record,
  text,
  type Of,
} from '../../values/record.ts';
import { LogLevel } from './log.ts';

/** Settings that can change at run time. Parsed leniently, since the app overwrites a profile's values. */
export const Settings = record(
  'RunningSettings',
  {
    mixedPort: int.lenient(0),
    port: int.lenient(0),
    socksPort: int.lenient(0),
    redirPort: int.lenient(0),
    tproxyPort: int.lenient(0),
    allowLan: bool.lenient(false),
    mode: choice('RoutingMode', ['rule', 'global', 'direct']).lenient('rule'),
    logLevel: LogLevel.lenient('info'),
    ipv6: bool.lenient(true),
    unifiedDelay: bool.lenient(false),
    findProcessMode: text.lenient(''),
    keepAliveInterval: int.lenient(0),
    externalController: text.lenient(''),
    globalUa: text.lenient(''),
    geoxUrl: map(text).lenient(new Map()),
    hosts: map(json).or(new Map()),
  },
  kebab,
);
export type Settings = Of<typeof Settings>;

export const GroupEntry = record(
  'GroupEntry',
  {
    name: text,
    type: choice('GroupKind', ['select', 'url-test', 'fallback', 'load-balance', 'relay']),
    proxies: list(text).or([]),
    /** Names of providers. */
    use: list(text).or([]),
    includeAll: bool.or(false),
    includeAllProxies: bool.or(false),
    includeAllProviders: bool.or(false),
    filter: text.or(''),
    excludeFilter: text.or(''),
    excludeType: text.or(''),
    url: text.or(''),
    /** Interval of the automatic delay tests, in seconds. */
    interval: int.lenient(300),
    hidden: bool.or(false),
    icon: text.or(''),
  },
  kebab,
);
export type GroupEntry = Of<typeof GroupEntry>;

/** Compiles a profile's filter. A leading "(?i)" makes it case-insensitive. */
export function pattern(filter: string): RegExp {
  const source = filter.replace(/^\(\?i\)/, '');
  const flags = source === filter ? '' : 'i';
  try {
    // Unicode mode is needed for flag emoji and other astral characters, but rejects unnecessary escapes.
    return new RegExp(source, `${flags}u`);
  } catch {
    return new RegExp(source, flags);
  }
}

export const ProviderEntry = record('ProviderEntry', {
  type: choice('ProviderSource', ['http', 'file', 'inline']),
  url: text.or(''),
  path: text.or(null),
  /** For rule providers: domain, ipcidr or classical. */
  behavior: text.or('classical'),
  format: text.or('yaml'),
  payload: list(json).or([]),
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
  rules: readonly string[];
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

export function readConfig(document: Document): Config {
  return {
    settings: readPart('settings', () => Settings.read(document)),
    proxies: readProxies(document.proxies),
    groups: entries('proxy-groups', document['proxy-groups']).map((entry, i) =>
      readPart(placeOf('proxy group', entry, i), () => GroupEntry.read(entry)),
    ),
    proxyProviders: readProviders('proxy', document['proxy-providers']),
    ruleProviders: readProviders('rule', document['rule-providers']),
    rules: entries('rules', document.rules).map((line, i) =>
      readPart(`rule ${i + 1}`, () => text.read(line)),
    ),
  };
}

export function readProxies(value: unknown): ProxyEntry[] {
  return entries('proxies', value).map((entry, i) =>
    readPart(placeOf('proxy', entry, i), () => {
      const options = Object.fromEntries(map(json).read(entry));
      return { name: named.name(options), type: named.type(options), options };
    }),
  );
}

const named = {
  name: (options: Document) => text.read(options.name ?? missing('name')),
  type: (options: Document) => text.read(options.type ?? missing('type')),
};

function missing(key: string): never {
  throw new Error(`"${key}" is missing`);
}

function readProviders(kind: string, value: unknown): Map<string, ProviderEntry> {
  const all = readPart(`${kind}-providers`, () => map(json).read(value ?? {}));
  return new Map(
    Array.from(all, ([name, entry]) => [
      name,
      readPart(`${kind} provider "${name}"`, () => ProviderEntry.read(entry)),
    ]),
  );
}

const entries = (key: string, value: unknown) => readPart(key, () => list(json).read(value ?? []));

function placeOf(what: string, entry: unknown, index: number): string {
  const name = (entry as Document | null)?.name;
  return typeof name === 'string' ? `${what} "${name}"` : `${what} ${index + 1}`;
}

/** Prefixes any error from `read` with its location in the document. */
function readPart<T>(place: string, read: () => T): T {
  try {
    return read();
  } catch (error) {
    throw new Error(`${place}: ${error instanceof ReadError ? String(error) : (error as Error).message}`);
  }
}
