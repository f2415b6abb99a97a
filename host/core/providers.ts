/** Proxy and rule providers: lists that a configuration loads from a URL, a file or inline. */
import { readFile, stat } from 'node:fs/promises';
import { list, text } from '../../values/record.ts';
import { nullIfMissing, replaceFile } from '../disk.ts';
import { insideHome } from '../inside-home.ts';
import { readDocument, readProxies, type Config, type ProviderEntry, type ProxyEntry } from './config.ts';
import { download } from './download.ts';
import type { Log } from './log.ts';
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
  log: Pick<Log, 'write'>;
}

/** Time between checks for lists that must be downloaded, in milliseconds. Failed downloads are repeated then. */
const checkInterval = 5 * 60_000;

export class Providers {
  readonly #all: readonly Provider[];
  readonly #around: Surroundings;
  readonly #downloads = new Map<Provider, Promise<void>>();
  #timer: ReturnType<typeof setInterval> | undefined;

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

  /** Loads the providers from disk. A file that cannot be read counts as missing. */
  async open(): Promise<void> {
    for (const provider of this.#all) await this.#read(provider).catch(() => {});
  }

  /** Downloads the lists that are missing or older than their interval, now and later, until `stop`. */
  start(): void {
    const { log } = this.#around;
    const check = () => {
      for (const provider of this.#all.filter(isDue))
        this.#update(provider).catch((error: Error) => {
          log.write('warning', `provider "${provider.name}": ${error.message}`);
        });
    };
    this.#timer = setInterval(check, checkInterval);
    check();
  }

  stop(): void {
    clearInterval(this.#timer);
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
    await this.#update(this.#known(name));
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

  async #update(provider: Provider): Promise<void> {
    if (provider.entry.type === 'http') await this.#download(provider);
    else await this.#read(provider);
    this.#around.loaded(provider.name);
  }

  /** Concurrent calls share one download. */
  #download(provider: Provider): Promise<void> {
    const running = this.#downloads.get(provider);
    if (running) return running;
    const started = this.#fetch(provider).finally(() => this.#downloads.delete(provider));
    this.#downloads.set(provider, started);
    return started;
  }

  async #fetch(provider: Provider): Promise<void> {
    const { url, path } = provider.entry;
    const { place, userAgent } = this.#around;
    const { content, headers } = await download(url, userAgent, place);
    const parsed = this.#parse(provider, content.toString());
    if (path) await replaceFile(await insideHome(place.home, path), content);
    provider.account = readAccount(headers.get('subscription-userinfo'));
    this.#take(provider, parsed, new Date());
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

function isDue({ entry: { type, interval }, content, updatedAt }: Provider): boolean {
  const isOld = interval > 0 && Date.parse(updatedAt) + interval * 1000 <= Date.now();
  return type === 'http' && (!content || isOld);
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
