/** Proxy and rule providers: lists that a configuration loads from a URL, a file or inline. */
import { readFile, stat } from 'node:fs/promises';
import { list, text } from '../../values/record.ts';
import { nullIfMissing, replaceFile } from '../disk.ts';
import { insideHome } from '../inside-home.ts';
import { readDocument, readProxies, type Config, type ProviderEntry, type ProxyEntry } from './config.ts';
import { download } from './download.ts';
import { readRuleSet } from './rules/rule-set.ts';
import { RuleList, type Sources } from './rules/rules.ts';
import type { Place } from './thread-messages.ts';

interface Content {
  proxies: readonly ProxyEntry[];
  rules: RuleList | null;
}

interface Provider {
  kind: 'Proxy' | 'Rule';
  name: string;
  entry: ProviderEntry;
  /** Null until loaded. */
  content: Content | null;
  updatedAt: string;
  /** Usage and expiry from the subscription-userinfo header. */
  account: Account | null;
}

type Account = Record<'Upload' | 'Download' | 'Total' | 'Expire', number>;

const never = '0001-01-01T00:00:00Z';
const sourceNames = { http: 'HTTP', file: 'File', inline: 'Inline' } as const;

interface Surroundings {
  place: Place;
  userAgent: string;
  sources: Sources;
  /** Called whenever a provider has new content. */
  loaded: (name: string) => void;
}

export class Providers {
  readonly #all: readonly Provider[];
  readonly #around: Surroundings;

  /** Keeps the account data of the previous providers, since only a download can supply it. */
  constructor(config: Config, around: Surroundings, before: Providers | null) {
    this.#around = around;
    const make = (kind: Provider['kind']) => (entry: ProviderEntry, name: string) => {
      const known = entry.url ? before?.accountAt(entry.url) : null;
      return { kind, name, entry, content: null, updatedAt: never, account: known ?? null };
    };
    const from = (entries: Config['proxyProviders'], kind: Provider['kind']) =>
      Array.from(entries, ([name, entry]) => make(kind)(entry, name));
    this.#all = [...from(config.proxyProviders, 'Proxy'), ...from(config.ruleProviders, 'Rule')];
  }

  /** Loads the providers from disk. Returns the names of those that must be downloaded first. */
  async open(): Promise<string[]> {
    const missing: string[] = [];
    for (const provider of this.#all) {
      // A file that cannot be read counts as missing.
      await this.#read(provider).catch(() => {});
      if (!provider.content && provider.entry.type === 'http') missing.push(provider.name);
    }
    return missing;
  }

  proxies(name: string): readonly ProxyEntry[] {
    return this.#find(name, 'Proxy')?.content?.proxies ?? [];
  }

  ruleSet(name: string): RuleList | null {
    return this.#find(name, 'Rule')?.content?.rules ?? null;
  }

  accountAt(url: string): Account | null {
    return this.#all.find(({ entry }) => entry.url === url)?.account ?? null;
  }

  list() {
    return this.#all.map(describe);
  }

  describe(name: string) {
    const provider = this.#find(name);
    return provider ? describe(provider) : '';
  }

  async update(name: string): Promise<void> {
    const provider = this.#known(name);
    const { entry } = provider;
    if (entry.type === 'http') {
      const { content, headers } = await download(entry.url, this.#around.userAgent, this.#around.place);
      const parsed = this.#parse(provider, content.toString());
      if (entry.path) await replaceFile(await insideHome(this.#around.place.home, entry.path), content);
      provider.account = readAccount(headers.get('subscription-userinfo'));
      this.#take(provider, parsed, new Date());
    } else await this.#read(provider);
    this.#around.loaded(name);
  }

  sideLoad(name: string, source: string): void {
    const provider = this.#known(name);
    this.#take(provider, this.#parse(provider, source), new Date());
    this.#around.loaded(name);
  }

  #find(name: string, kind?: Provider['kind']): Provider | undefined {
    return this.#all.find((each) => each.name === name && (!kind || each.kind === kind));
  }

  #known(name: string): Provider {
    const provider = this.#find(name);
    if (!provider) throw new Error(`provider "${name}" not found`);
    return provider;
  }

  async #read(provider: Provider): Promise<void> {
    const { type, path, payload } = provider.entry;
    if (type === 'inline') return this.#take(provider, this.#fromList(provider, payload), null);
    const file = path && (await insideHome(this.#around.place.home, path));
    const source = file && (await nullIfMissing(readFile(file, 'utf8')));
    if (!file || source === null) throw new Error(`the file of provider "${provider.name}" is missing`);
    this.#take(provider, this.#parse(provider, source), (await stat(file)).mtime);
  }

  #take(provider: Provider, content: Content, updated: Date | null): void {
    provider.content = content;
    provider.updatedAt = updated?.toISOString() ?? never;
  }

  #parse(provider: Provider, source: string): Content {
    const { kind, entry } = provider;
    if (kind === 'Rule' && entry.format === 'text')
      return this.#fromList(
        provider,
        source.split('\n').filter((line) => /^\s*[^\s#/]/.test(line)),
      );
    if (entry.format !== 'yaml')
      throw new Error(`the format "${entry.format}" is not supported by this core`);
    const key = kind === 'Proxy' ? 'proxies' : 'payload';
    const items = readList(source, key);
    if (!items) throw new Error(`no ${key} list`);
    return this.#fromList(provider, items);
  }

  #fromList({ kind, entry }: Provider, items: readonly unknown[]): Content {
    if (kind === 'Proxy') return { proxies: readProxies(items), rules: null };
    const rules = readRuleSet(entry.behavior, list(text).read(items));
    return { proxies: [], rules: new RuleList(rules, this.#around.sources, () => {}) };
  }
}

function readList(source: string, key: string): unknown[] | null {
  try {
    const items = readDocument(source)[key];
    return Array.isArray(items) ? items : null;
  } catch {
    return null;
  }
}

function describe({ kind, name, entry, content, updatedAt, account }: Provider) {
  return {
    name,
    type: kind,
    path: entry.path,
    count: content?.rules?.size ?? content?.proxies.length ?? 0,
    'vehicle-type': sourceNames[entry.type],
    'update-at': updatedAt,
    'subscription-info': account,
  };
}

/** "upload=1; download=2; total=3; expire=4" */
function readAccount(header: string | undefined): Account | null {
  if (!header) return null;
  const value = (key: string) => Number(new RegExp(`${key}=(\\d+)`, 'i').exec(header)?.[1] ?? 0);
  return {
    Upload: value('upload'),
    Download: value('download'),
    Total: value('total'),
    Expire: value('expire'),
  };
}
