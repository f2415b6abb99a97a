/** Routes each request to its target according to the mode, rules and groups. */
import { isIP, type Socket } from 'node:net';
import type { Rule } from '../../../values/rule-line.ts';
import { isOwnComputer, isPrivate } from '../address.ts';
import type { Settings } from '../config.ts';
import type { Log } from '../log.ts';
import { connectThrough, whyUnusable } from './outbound.ts';
import { isForProxy, type Choices, type Proxies, type Way } from '../proxies.ts';
import { endpointText, Refused, type ClientRequest } from './request.ts';
import { refuseOwnComputer, type Resolver } from './resolver.ts';
import type { RuleList, Subject } from '../rules/rules.ts';
import type { TrackerInfo, Traffic } from './traffic.ts';

export interface Routes {
  proxies: Proxies;
  rules: RuleList;
  /** Also with the rules that were left out because they refer to something missing. */
  allRules: RuleList;
  /** What the rules send requests to, the most frequent first, and then the last. */
  targets: readonly string[];
}

interface Surroundings {
  settings: () => Settings;
  routes: () => Routes | null;
  resolver: Resolver;
  traffic: Traffic;
  log: Log;
  countryOf: (address: string) => string | null;
  /** Returns the user name if it is the name of an installed package, else an empty string. */
  programOf: (user: string) => Promise<string>;
  /** Called once for every request, opened or refused. */
  report: (info: TrackerInfo) => void;
  /** Called when a connection fails or takes long. */
  suspect: (way: Way) => void;
}

interface Choice {
  way: Way;
  rule: string;
  rulePayload: string;
}

/** In milliseconds. Good proxies connect sooner, and dead ones would only fail after ten seconds. */
const longWait = 3000;

/** Keeps ids unique across restarts of the core. */
const run = Date.now().toString(36);

export class Router {
  readonly #around: Surroundings;
  #count = 0;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  readonly open = async (request: ClientRequest): Promise<Socket> => {
    const { log, report, resolver, settings, traffic } = this.#around;
    const address = isIP(request.host) ? request.host : undefined;
    const subject: Subject = { ...request, address };
    let choice: Choice | null = null;
    const suspect = () => choice && this.#around.suspect(choice.way);
    const timer = setTimeout(suspect, longWait);
    try {
      choice = await this.#choose(subject);
      const { proxy } = choice.way;
      // Other computers may use the proxy, but must not reach this computer's services.
      const isGuest = !isOwnComputer(request.source.host);
      if (isGuest) refuseOwnComputer(request.host);
      const lookUp = isGuest && proxy.type === 'direct' ? resolver.lookUpElsewhere : resolver.lookUp;
      const network = { lookUp, forget: resolver.forget, keepAlive: settings().keepAliveInterval };
      const socket = await connectThrough(proxy, request, network);
      const info = await this.#describe(subject, choice, socket);
      log.write('info', lineFor(request, choice));
      traffic.add(info, socket, proxy.type !== 'direct');
      report(info);
      return socket;
    } catch (error) {
      const level = choice?.way.proxy.type === 'reject' ? 'info' : 'warning';
      const { code, message } = error as NodeJS.ErrnoException;
      const cause = `${choice?.way.chain.join()} ${code ?? message}`;
      log.write(level, `${lineFor(request, choice)}: ${message}`, cause);
      if (!(error instanceof Refused)) suspect();
      report(await this.#describe(subject, choice, null));
      throw error;
    } finally {
      clearTimeout(timer);
    }
  };

  async #choose(subject: Subject): Promise<Choice> {
    const routes = this.#around.routes();
    if (!routes) throw new Refused('There is no configuration yet');
    const { mode } = this.#around.settings();
    const choices: Choices = new Map();
    const follow = (name: string) => routes.proxies.follow(name, subject.host, choices);
    if (mode !== 'rule') {
      const name = mode.toUpperCase();
      return { way: follow(name), rule: name, rulePayload: '' };
    }
    const find = (rules: RuleList) =>
      rules.find(subject, async () => {
        subject.address = await this.#around.resolver.addressOf(subject.host);
      });
    const rule = await find(routes.rules);
    if (!rule) throw new Refused('No rule matches');
    const choose = (by: Rule) => ({ way: follow(by.target), rule: by.type, rulePayload: by.payload });
    const choice = choose(rule);
    if (choice.way.proxy.type !== 'direct') return choice;
    // What an earlier rule was to send through a proxy must not leave directly because its target is missing, …
    const first = routes.allRules === routes.rules ? rule : await find(routes.allRules);
    if (first && first !== rule) return choose(first);
    // … or because the core cannot tell whether that rule matches. What the user has selected counts all the same.
    if (rule.type !== 'MATCH' || routes.proxies.isPicked(choice.way) || isLocal(subject.host)) return choice;
    const undecided = routes.allRules.undecided(subject.host);
    const missed = [...undecided.values()].find(({ target }) => isForProxy(follow(target).proxy));
    if (!missed) return choice;
    const isUsable = (name: string) => {
      const { proxy } = follow(name);
      return isForProxy(proxy) && !whyUnusable(proxy);
    };
    // A special proxy, as for films, is named by fewer rules than the main one.
    const own = routes.targets.find((name) => undecided.has(name) && isUsable(name));
    const target = own ?? routes.targets.find(isUsable) ?? missed.target;
    return { ...choose(undecided.get(target) ?? missed), way: follow(target) };
  }

  async #describe(subject: Subject, choice: Choice | null, socket: Socket | null): Promise<TrackerInfo> {
    const { countryOf, programOf, settings } = this.#around;
    const { host, port, source, user } = subject;
    const remote = socket?.remoteAddress ?? '';
    const address = isIP(host) ? host : choice?.way.proxy.type === 'direct' ? remote : '';
    const country = address && countryOf(address);
    const process = user && settings().findProcessMode === 'always' ? await programOf(user) : '';
    return {
      id: `${run}-${++this.#count}`,
      upload: 0,
      download: 0,
      start: new Date().toISOString(),
      metadata: {
        uid: 0,
        network: 'tcp',
        sourceIP: source.host,
        sourcePort: String(source.port),
        destinationIP: address,
        destinationPort: String(port),
        host: isIP(host) ? '' : host,
        dnsMode: 'normal',
        process,
        remoteDestination: remote,
        destinationGeoIP: country ? [country] : [],
      },
      chains: choice?.way.chain ?? [],
      rule: choice?.rule ?? '',
      rulePayload: choice?.rulePayload ?? '',
    };
  }
}

/** Top-level domains that exist only within networks, and a common router's name. */
const localDomains =
  /\.(corp|fritz\.box|home|home\.arpa|internal|intranet|lan|local|localdomain|localhost|private)$/;

/** Whether the target is this computer or a device beside it, which no proxy elsewhere could reach. */
const isLocal = (host: string) =>
  isIP(host) ? isPrivate(host) : !host.includes('.') || localDomains.test(`.${host.toLowerCase()}`);

function lineFor(request: ClientRequest, choice: Choice | null): string {
  if (!choice) return endpointText(request);
  const { rule, rulePayload, way } = choice;
  return `${endpointText(request)} ${rule}${rulePayload && `(${rulePayload})`} via ${way.chain.join(' > ')}`;
}
