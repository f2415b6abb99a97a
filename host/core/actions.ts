/** The actions that the app sends, each with the response format that the app expects. */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { int, kebab, map, record, text } from '../../values/record.ts';
import type { Document } from './config.ts';
import type { Core } from './core.ts';

const Initialisation = record('CoreInitialisation', { homeDir: text }, kebab);
const SetUp = record('CoreSetUp', { selectedMap: map(text).or(new Map()), testUrl: text.or('') }, kebab);
const Pin = record('ProxyPin', { groupName: text, proxyName: text }, kebab);
const DelayTest = record('DelayTest', { proxyName: text, timeout: int, testUrl: text }, kebab);
const GeoUpdate = record('GeoUpdate', { geoType: text, geoName: text }, kebab);
const SideLoad = record('SideLoad', { providerName: text, data: text });

type Work = (data: unknown) => unknown;
type ActionResult = { data: unknown; code?: number };
type Action = (data: unknown) => Promise<ActionResult>;

/** In characters. A message may quote a profile, and the app shows it whole. */
const maxMessageLength = 5000;

/** Responds with an empty string on success, else with the error message for the user. */
const message =
  (work: Work): Action =>
  async (data) => {
    try {
      await work(data);
      return { data: '' };
    } catch (error) {
      return { data: (error as Error).message.slice(0, maxMessageLength) };
    }
  };

/** Responds with whether the work succeeded. */
const flag =
  (work: Work): Action =>
  async (data) => {
    try {
      return { data: (await work(data)) !== false };
    } catch {
      return { data: false };
    }
  };

/** Responds with a JSON string, or with null on failure, since an error message would not parse. */
const jsonText =
  (work: Work): Action =>
  async (data) => {
    try {
      const result = await work(data);
      return { data: typeof result === 'string' ? result : writeJson(result) };
    } catch {
      return { data: null };
    }
  };

/** Responds with the result unchanged, or with null on failure. */
const plain =
  (work: Work): Action =>
  async (data) => {
    try {
      return { data: await work(data) };
    } catch {
      return { data: null };
    }
  };

/** Reports failure with code -1. The app checks the code of only this kind of response. */
const coded =
  (work: Work): Action =>
  async (data) => {
    try {
      return { data: await work(data) };
    } catch (error) {
      return { data: (error as Error).message, code: -1 };
    }
  };

const parsed = (data: unknown) => parseJson(text.read(data));

/** `setLog` also notifies the host, which restores the setting when the core restarts. */
export function coreActions(
  core: Core,
  setLog: (isWanted: boolean) => void,
): Readonly<Record<string, Action>> {
  return {
    getIsInit: flag(() => core.isInitialised),
    initBrask: flag((data) => core.initialise(Initialisation.read(parsed(data)).homeDir)),
    validateConfig: message((path) => core.check(text.read(path))),
    getConfig: coded((path) => core.readProfile(text.read(path))),
    setupConfig: message((data) => {
      const { selectedMap, testUrl } = SetUp.read(parsed(data));
      return core.setUp({ pins: selectedMap, testUrl });
    }),
    updateConfig: message((data) => core.update(parsed(data) as Document)),
    startListener: flag(() => core.start()),
    stopListener: flag(() => core.stop()),

    getProxies: plain(() => core.running.proxies.list()),
    changeProxy: message((data) => {
      const { groupName, proxyName } = Pin.read(parsed(data));
      return core.pin(groupName, proxyName);
    }),
    asyncTestDelay: jsonText((data) => {
      const { proxyName, testUrl, timeout } = DelayTest.read(parsed(data));
      return core.tester.test(core.running.proxies, proxyName, testUrl, timeout);
    }),

    getTraffic: jsonText((onlyProxied) => core.traffic.lastSecond(onlyProxied === true)),
    getTotalTraffic: jsonText((onlyProxied) => core.traffic.total(onlyProxied === true)),
    resetTraffic: flag(() => core.traffic.reset()),
    getConnections: jsonText(() => ({ connections: core.traffic.list() })),
    closeConnection: flag((id) => core.traffic.close(text.read(id))),
    closeConnections: flag(() => core.traffic.closeAll()),
    // Sent when the user wants to keep the open connections.
    resetConnections: flag(() => true),

    getExternalProviders: jsonText(() => core.running.providers.list()),
    getExternalProvider: jsonText((name) => core.running.providers.describe(text.read(name))),
    updateExternalProvider: message((name) => core.running.providers.update(text.read(name))),
    sideLoadExternalProvider: message((data) => {
      const { providerName, data: content } = SideLoad.read(parsed(data));
      return core.running.providers.sideLoad(providerName, content);
    }),
    updateGeoData: message((data) => {
      const { geoType, geoName } = GeoUpdate.read(parsed(data));
      return core.updateGeoData(geoType, geoName);
    }),

    startLog: flag(() => setLog(true)),
    stopLog: flag(() => setLog(false)),
    getMemory: plain(() => String(process.memoryUsage.rss())),
    forceGc: flag(() => {
      setFlagsFromString('--expose-gc');
      (runInNewContext('gc') as () => void)();
    }),
    deleteFile: message((path) => core.delete(text.read(path))),
    crash: flag(() => {
      setImmediate(() => {
        // The thread survives uncaught errors, except for this one.
        process.removeAllListeners('uncaughtException');
        throw new Error('The core was asked to crash');
      });
    }),
  };
}
