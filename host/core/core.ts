/** The proxy core: owns the running configuration and the listening ports. */
import { readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Rule } from '../../values/rule-line.ts';
import { serialized, nullIfMissing, replaceFile } from '../disk.ts';
import { insideHome } from '../inside-home.ts';
import { checkProfile, readUsable } from './check-config.ts';
import { readConfig, readDocument, Settings, type Config, type Document } from './config.ts';
import { download } from './download.ts';
import { Failover } from './failover.ts';
import { Countries, countryFile, readCountries } from './rules/geo.ts';
import { Inbound } from './connections/inbound.ts';
import { Log } from './log.ts';
import { connectThrough } from './connections/outbound.ts';
import { checkFilters, Delays, Proxies } from './proxies.ts';
import { Providers } from './providers.ts';
import { Resolver } from './connections/resolver.ts';
import { Router, type Routes } from './connections/router.ts';
import { RuleList, type Sources } from './rules/rules.ts';
import { Tester } from './tester.ts';
import type { Place } from './thread-messages.ts';
import { Traffic } from './connections/traffic.ts';

/** Emits an event to the app. */
export type Report = (type: 'log' | 'delay' | 'request' | 'loaded', data: unknown) => void;

/**
 * What a set-up needs besides config.yaml. Both values go into the new `Proxies`, and the pins are
 * also used when the file is read.
 */
export interface SetupParams {
  pins: ReadonlyMap<string, string>;
  testUrl: string;
}

interface Running extends Routes {
  providers: Providers;
}

/**
 * Set-ups, updates and starts wait for each other in one queue, while `stop` acts at once and is
 * noticed by work in flight through `#isListening`. The parts built in the constructor outlive
 * each configuration, so they get functions instead of values: `#settings` and `#running` are
 * replaced as whole objects.
 */
export class Core {
  isInitialised = false;
  readonly log: Log;
  readonly traffic = new Traffic();
  readonly tester: Tester;
  #settings = Settings();
  #running: Running | null = null;
  /**
   * The wish to listen, not the state of the ports: it is also true while they are still opening,
   * or when none could be opened.
   */
  #isListening = false;
  readonly #countries = new Countries((problem) => this.#warnOfCountries(problem));
  /**
   * Shared by the tester and by the `Proxies` of each set-up, so the measured delays are not tied
   * to one configuration.
   */
  readonly #delays = new Delays();
  readonly #inbound: Inbound;
  readonly #place: Place;
  readonly #report: Report;

  constructor(place: Place, report: Report, programOf: (user: string) => Promise<string>) {
    this.#place = place;
    this.#report = report;
    this.log = new Log((line) => report('log', line));
    const settings = () => this.#settings;
    const resolver = new Resolver(settings);
    const { lookUp, forget } = resolver;
    const network = () => ({ lookUp, forget, keepAlive: this.#settings.keepAliveInterval });
    this.tester = new Tester({
      delays: this.#delays,
      connect: (proxy, target) => connectThrough(proxy, target, network()),
      isUnified: () => this.#settings.unifiedDelay,
      report: (delay) => report('delay', delay),
    });
    const failover = new Failover({
      proxies: () => (this.#isListening && this.#running?.proxies) || null,
      tester: this.tester,
      report: (delay) => report('delay', delay),
    });
    const router = new Router({
      settings,
      routes: () => this.#running,
      resolver,
      traffic: this.traffic,
      log: this.log,
      countryOf: (address) => this.#countries.of(address),
      programOf,
      report: (info) => report('request', info),
      suspect: (way) => void failover.suspect(way),
    });
    this.#inbound = new Inbound(router.open);
  }

  get running(): Running {
    if (!this.#running) throw new Error('there is no configuration yet');
    return this.#running;
  }

  /** Accepts only the host's home folder; the app cannot choose another. */
  initialise(home: string): boolean {
    this.isInitialised ||= resolve(home) === this.#place.home;
    return this.isInitialised;
  }

  /** Throws when a profile cannot be used. */
  async check(path: string): Promise<void> {
    checkFilters(checkProfile(await this.#read(path)));
  }

  /** Returns the file's document, with `rules` renamed to `rule` as the app expects. */
  async readProfile(path: string): Promise<Document> {
    const { rules, ...document } = await this.#read(path);
    // Called only because it throws for a document it cannot read; its result is dropped.
    readConfig({ ...document, rules });
    return rules === undefined ? document : { ...document, rule: rules };
  }

  /** Makes config.yaml the running configuration. On error the previous one stays active. */
  setUp(params: SetupParams): Promise<void> {
    return this.#serialized(async () => {
      // Read when its turn in the queue comes, so a set-up that had to wait uses the file as it is
      // then. An error here leaves `#settings` and `#running` untouched.
      const { config, leftOut, rules } = readUsable(await this.#read('config.yaml'), params.pins);
      // Comes before `#replace`, whose rule lists can ask whether countries are available. A file
      // that cannot be opened costs a warning, not the set-up.
      await this.#countries
        .open(join(this.#place.home, countryFile))
        .catch((error: Error) => this.#warnOfCountries(error.message));
      const [settings, running] = [this.#settings, this.#running];
      try {
        // The order matters: the old providers are stopped only once `#replace` and `#listen` have
        // succeeded, so if either fails, they have not been stopped and the `catch` can simply put
        // them back.
        await this.#replace(config, rules, params);
        await this.#listen();
        running?.providers.stop();
        this.running.providers.start();
      } catch (error) {
        [this.#settings, this.#running] = [settings, running];
        this.log.level = settings.logLevel;
        throw error;
      }
      // One line, because the app shows each error to the user.
      if (leftOut) this.log.write('error', leftOut);
    });
  }

  /** `complete` also has the rules that are left out of `config`. */
  async #replace(config: Config, complete: readonly Rule[], { pins, testUrl }: SetupParams): Promise<void> {
    const sources: Sources = {
      countryOf: (address) => this.#countries.of(address),
      hasCountries: () => this.#countries.isOpen,
    };
    // Refers to `proxies`, which is declared further down, so a call before that line has run
    // would throw. The providers must therefore not call it while `open` is still running.
    const loaded = (name: string) => {
      proxies.refresh();
      this.tester.testAgain(proxies);
      this.#report('loaded', name);
    };
    const around = {
      place: this.#place,
      userAgent: config.settings.globalUa,
      sources,
      loaded,
      log: this.log,
    };
    const providers = new Providers(config, around, this.#running?.providers ?? null);
    // The last wait in this method. What follows runs in one go, so no connection can meet the new
    // settings together with the old routes.
    await providers.open();
    const provided = (name: string) => providers.proxies(name);
    const proxies = new Proxies(config, provided, this.#delays, pins, testUrl);
    this.log.level = config.settings.logLevel;
    const allSources: Sources = {
      ...sources,
      ruleSet: (name) => providers.ruleSet(name),
      behaviorOf: (name) => config.ruleProviders.get(name)?.behavior,
    };
    const rules = new RuleList(config.rules, allSources, ({ type, payload }, reason) =>
      this.log.write('warning', `The rule "${type},${payload}" never matches: ${reason}`),
    );
    // `config.rules` is `complete` without the rules left out, so equal lengths mean equal lists,
    // and one `RuleList` serves as both. With 10 rules of which 2 are left out, 8 differs from 10
    // and a second list is built; its empty callback keeps warnings about the other 8 from
    // appearing twice.
    const isComplete = config.rules.length === complete.length;
    const allRules = isComplete ? rules : new RuleList(complete, allSources, () => {});
    this.#settings = config.settings;
    this.#running = { proxies, providers, rules, allRules, targets: config.targets };
    this.#warnOfSettings();
  }

  #warnOfCountries(problem: string): void {
    this.log.write('warning', `${countryFile}: ${problem}`);
  }

  #warnOfSettings(): void {
    const { redirPort, tproxyPort, externalController } = this.#settings;
    if (redirPort || tproxyPort)
      this.log.write('warning', 'Redirect ports need the kernel of a phone and stay closed');
    if (externalController) this.log.write('warning', noController);
  }

  /** Selects a member now, because a set-up can take long, and again after it, because it brings earlier pins. */
  async pin(group: string, member: string): Promise<void> {
    const pin = async () => this.running.proxies.pin(group, member);
    // The first attempt may fail because the group arrives only with the set-up in flight, so its
    // error is dropped and the queued attempt decides the outcome.
    pin().catch(() => {});
    await this.#serialized(pin);
  }

  /** Changes settings of the running configuration. Rolls back if a port cannot be opened. */
  update(changes: Document): Promise<void> {
    return this.#serialized(async () => {
      const before = this.#settings;
      // Merges in document form, so `read` handles the changed values as well as the old ones. The
      // merge is shallow: a key in `changes` replaces the whole earlier value, and other keys keep
      // theirs.
      this.#settings = Settings.read({ ...(Settings.write(before) as Document), ...changes });
      try {
        await this.#listen();
      } catch (error) {
        this.#settings = before;
        throw error;
      }
      this.log.level = this.#settings.logLevel;
      // Thrown last, so the other changes stay in effect. It concerns only a change from no
      // controller to one, not a controller that was already set.
      if (this.#settings.externalController && !before.externalController) throw new Error(noController);
    });
  }

  /** Starts listening after any setup in flight, unless `stop` is called first. */
  async start(): Promise<boolean> {
    // Set before queueing, so that a set-up in flight can open the ports itself, and a `stop`
    // during the wait can still withdraw the wish.
    this.#isListening = true;
    try {
      await this.#serialized(() => this.#listen());
    } catch (error) {
      this.log.write('error', (error as Error).message);
      return false;
    }
    if (this.#isListening && this.#inbound.isOpen) return true;
    // Without a configuration, the failed setup has already reported the error.
    if (this.#isListening && this.#running) this.log.write('error', 'There is no port to listen on');
    return false;
  }

  /**
   * Does not queue, so it works even in the middle of a set-up. The configuration is kept, so a
   * later `start` needs no new one.
   */
  stop(): void {
    this.#isListening = false;
    this.tester.stop();
    this.#inbound.stop();
    this.traffic.closeAll();
  }

  /**
   * Does nothing until there are both a wish to listen and a configuration; whichever comes second
   * opens the ports. Call it only from queued work, so that two calls cannot open ports at the
   * same time.
   */
  async #listen(): Promise<void> {
    if (!this.#isListening || !this.#running) return;
    const { mixedPort, port, socksPort, allowLan } = this.#settings;
    // Zero means that a port is off, and the set removes duplicates: 7890, 7890 and 0 give the
    // single port 7890.
    const ports = new Set([mixedPort, port, socksPort].filter((each) => each > 0));
    await this.#inbound.listen(Array.from(ports, (each) => ({ port: each, allowLan })));
    // `stop` may have been called while the ports were opening.
    if (this.#isListening) this.tester.start(this.#running.proxies);
    else this.#inbound.stop();
  }

  /** Downloads geo data from the URL configured for its type. */
  async updateGeoData(type: string, name: string): Promise<void> {
    // The getter throws if there is no configuration yet, so the default settings never supply the
    // URL.
    const url = this.running && this.#settings.geoxUrl.get(type.toLowerCase());
    if (!url) throw new Error(`the configuration has no URL for ${type}`);
    const { content } = await download(url, this.#settings.globalUa, this.#place);
    // Parsed only as a check: an unusable download throws here, before it can replace the file on
    // disk.
    if (name === countryFile) readCountries(content);
    const path = await insideHome(this.#place.home, name);
    await replaceFile(path, content);
    // Puts the new countries to use without another set-up; files with other names are only
    // written.
    if (name === countryFile) await this.#countries.open(path);
  }

  async delete(path: string): Promise<void> {
    const target = await insideHome(this.#place.home, path);
    if (target === this.#place.home) throw new Error('the home folder itself cannot be deleted');
    await rm(target, { recursive: true, force: true });
  }

  async #read(path: string): Promise<Document> {
    const source = await nullIfMissing(readFile(await insideHome(this.#place.home, path), 'utf8'));
    if (source === null) throw new Error('the file of this configuration is missing');
    return readDocument(source);
  }

  /** Serializes setups, updates and starts. */
  #serialized<T>(work: () => Promise<T>): Promise<T> {
    return serialized(join(this.#place.home, 'config.yaml'), work);
  }
}

const noController = 'The external controller is not part of this core';
