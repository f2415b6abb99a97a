/** Proxy and rule providers: lists that a configuration loads from a URL, a file or inline. */
import { readFile, stat } from 'node:fs/promises';
import { BridgeError } from '../../bridge/contract.ts';
import { equal } from '../../values/equal.ts';
import { nullIfMissing, replaceFile } from '../disk.ts';
import { insideHome } from '../inside-home.ts';
import { readProxies, type Config, type ProviderEntry, type ProxyEntry } from './config.ts';
import { download } from './download.ts';
import type { Log } from './log.ts';
import { readLines, readList } from './rules/list-lines.ts';
import { readRuleSet, type RuleSet } from './rules/rule-set.ts';
import type { Sources } from './rules/rules.ts';
import type { Place } from './thread-messages.ts';

interface Content {
  proxies: readonly ProxyEntry[];
  rules: RuleSet | null;
}

interface Provider {
  kind: 'Proxy' | 'Rule';
  name: string;
  entry: ProviderEntry;
  /** Null until loaded. Stays in use until the next content is complete. */
  content: Content | null;
  updatedAt: string;
  /** The minute of the first failed download since the last new content. */
  failingSince: number | null;
  /** The minute since which the server responds, but not with a list that can be read. */
  uselessSince: number | null;
  /** The minute of the next attempt after a failure. */
  retryAt: number;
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

export class Providers {
  readonly #all: readonly Provider[];
  readonly #around: Surroundings;
  /** Shared by all set-ups: the downloads in flight, by file, and for how many minutes the core has kept lists up to date. */
  readonly #shared: { downloads: Map<string, Promise<void>>; minutes: number };
  #timer: ReturnType<typeof setInterval> | undefined;

  /** Takes over the previous providers that are the same, and account data, since only a download can supply it. */
  constructor(config: Config, around: Surroundings, before: Providers | null) {
    this.#around = around;
    this.#shared = before ? before.#shared : { downloads: new Map(), minutes: 0 };
    const make = (kind: Provider['kind'], name: string, entry: ProviderEntry): Provider => {
      const known = before && before.#find(name, kind);
      if (known && equal(known.entry, entry)) return known;
      const account = (entry.url && before?.accountAt(entry.url)) || null;
      const failures = { failingSince: null, uselessSince: null, retryAt: 0 };
      return { kind, name, entry, content: null, updatedAt: never, ...failures, account };
    };
    const from = (entries: Config['proxyProviders'], kind: Provider['kind']) =>
      Array.from(entries, ([name, entry]) => make(kind, name, entry));
    this.#all = [...from(config.proxyProviders, 'Proxy'), ...from(config.ruleProviders, 'Rule')];
  }

  /** Loads the providers from disk. A file that cannot be read counts as missing. */
  async open(): Promise<void> {
    for (const provider of this.#all) await this.#read(provider).catch(() => {});
  }

  /** Downloads the lists that are due, now and later, until `stop`. */
  start(): void {
    const { log } = this.#around;
    const check = (isSetUp: boolean) => {
      for (const provider of this.#all.filter((each) => this.#isDue(each, isSetUp)))
        this.#update(provider).catch((error: Error) => {
          log.write('warning', `provider "${provider.name}": ${error.message}`);
        });
    };
    this.#timer = setInterval(() => {
      this.#shared.minutes++;
      check(false);
    }, 60_000);
    check(true);
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  proxies(name: string): readonly ProxyEntry[] {
    return this.#find(name, 'Proxy')?.content?.proxies ?? [];
  }

  /** Null until it is loaded. */
  ruleSet(name: string): RuleSet | null {
    return this.#find(name, 'Rule')?.content?.rules ?? null;
  }

  accountAt(url: string): Account | null {
    return this.#all.find(({ entry, account }) => account && entry.url === url)?.account ?? null;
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

  async sideLoad(name: string, source: string): Promise<void> {
    const provider = this.#known(name);
    this.#take(provider, await this.#parse(provider, source), new Date());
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

  /**
   * A list is due when it is missing or when its interval has passed, which is a day by default. After a failure, also of an
   * update that the user has asked for, it is due after a while.
   */
  #isDue({ entry, content, updatedAt, failingSince, retryAt }: Provider, isSetUp: boolean): boolean {
    const { downloads, minutes } = this.#shared;
    if (entry.type !== 'http') return false;
    // The groups of a new set-up need the lists in flight, and users connect again to get a missing one.
    if (downloads.has(fileOf(entry)) || (isSetUp && !content)) return isSetUp;
    if (failingSince !== null) return minutes >= retryAt;
    // Negative if the clock was set back.
    const age = Math.abs(Date.now() - Date.parse(updatedAt)) / 1000;
    return age >= (entry.interval > 0 ? Math.max(entry.interval, 300) : 86_400);
  }

  /** Each file has one download at a time. Whoever asks meanwhile waits for it, and then reads the file. */
  async #update(provider: Provider): Promise<void> {
    const { downloads } = this.#shared;
    const file = fileOf(provider.entry);
    if (provider.entry.type !== 'http' || downloads.has(file)) {
      await downloads.get(file);
      await this.#read(provider);
      provider.account = this.accountAt(provider.entry.url);
    } else {
      const download = this.#download(provider).finally(() => downloads.delete(file));
      downloads.set(file, download);
      await download.catch((error: unknown) => {
        const { minutes } = this.#shared;
        const age = minutes - (provider.failingSince ??= minutes);
        if (error instanceof BridgeError) provider.uselessSince = null;
        else provider.uselessSince ??= minutes;
        // A missing list is needed soon, but one that can never be read must not cost traffic all day.
        const isHopeless = minutes - (provider.uselessSince ?? minutes) >= 60;
        const longestPause = provider.content || isHopeless ? 60 : 5;
        provider.retryAt = minutes + Math.min(Math.max(age, 1), longestPause);
        throw error;
      });
    }
    this.#around.loaded(provider.name);
  }

  async #download(provider: Provider): Promise<void> {
    const { url, path } = provider.entry;
    const { place, userAgent } = this.#around;
    const before = provider.updatedAt;
    checkFormat(provider);
    const { content, headers } = await download(url, userAgent, place);
    const parsed = await this.#parse(provider, content.toString());
    // The user has loaded a file instead.
    if (provider.updatedAt !== before) return;
    const file = path && (await insideHome(place.home, path));
    if (file) await replaceFile(file, content);
    provider.account = readAccount(headers.get('subscription-userinfo'));
    this.#take(provider, parsed, file ? (await stat(file)).mtime : new Date());
  }

  async #read(provider: Provider): Promise<void> {
    const { kind, entry } = provider;
    const { type, path, payload } = entry;
    if (type === 'inline') {
      provider.content ??=
        kind === 'Proxy' ? proxiesIn(payload) : await this.#readRules(entry, [payload.map(String)]);
      return;
    }
    const file = path && (await insideHome(this.#around.place.home, path));
    const found = file && (await nullIfMissing(stat(file)));
    if (!found) throw new Error(`the file of provider "${provider.name}" is missing`);
    if (provider.content && provider.updatedAt === found.mtime.toISOString()) return;
    this.#take(provider, await this.#parse(provider, await readFile(file, 'utf8')), found.mtime);
  }

  #take(provider: Provider, content: Content, updated: Date): void {
    provider.content = content;
    provider.updatedAt = updated.toISOString();
    provider.failingSince = null;
    provider.uselessSince = null;
  }

  async #parse(provider: Provider, source: string): Promise<Content> {
    checkFormat(provider);
    const { kind, entry } = provider;
    if (kind === 'Rule') return this.#readRules(entry, readLines(source, entry.format, entry.behavior));
    return proxiesIn(readList(source, 'proxies'));
  }

  async #readRules({ behavior }: ProviderEntry, portions: Iterable<readonly string[]>): Promise<Content> {
    return { proxies: [], rules: await readRuleSet(behavior, portions, this.#around.sources) };
  }
}

const fileOf = ({ path, url }: ProviderEntry) => path ?? url;

/** Throws for an empty list, which some servers send in place of an error. */
function proxiesIn(items: readonly unknown[]): Content {
  if (items.length === 0) throw new Error('the list has no proxies');
  return { proxies: readProxies(items), rules: null };
}

/** Call it before a download, too, to save the traffic. */
function checkFormat({ kind, entry: { format } }: Provider): void {
  if (format !== 'yaml' && !(format === 'text' && kind === 'Rule'))
    throw new Error(`the format "${format}" is not supported by this core`);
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
