/** All requests that the app sends to the proxy core. */
import { bridge } from '../../bridge/client.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { int, json, kebab, list, map, record, text, textOf } from '../../values/record.ts';
import { commonPrint } from '../common/app-log.ts';
import { appPath } from '../common/app-path.ts';
import { withTimeout } from '../common/timing.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { TrackerInfo } from '../models/connections.ts';
import {
  ChangeProxyParams,
  InitParams,
  UpdateGeoDataParams,
  type UpdateParams,
  type ActionMethod,
  type SetupParams,
} from '../models/core-protocol.ts';
import { geoItems } from '../models/geo-data.ts';
import { Delay, ExternalProvider, ProxiesData } from '../models/proxies.ts';
import { Traffic } from '../models/traffic.ts';
import { service } from './service.ts';

/** The core is not connected or did not respond. */
export class NoResponse extends Error {
  constructor() {
    super(currentAppLocalizations().coreNotResponding);
  }
}

const delayTimeout = 5000;
const DelayParams = record('DelayParams', { proxyName: text, timeout: int, testUrl: text }, kebab);
const SideLoadParams = record('SideLoadParams', { providerName: text, data: text });
const Connections = record('Connections', { connections: list(TrackerInfo).or([]) });

/** Returns the data of the core's response, or null if there is no response. */
async function request(method: ActionMethod, data?: unknown): Promise<unknown> {
  return (await service.invoke(method, data))?.data ?? null;
}

/** Sends a command. Returns an error message, or an empty string on success. */
async function command(method: ActionMethod, data?: unknown): Promise<string> {
  const response = await request(method, data);
  if (response === null) throw new NoResponse();
  return textOf(response);
}

const isTrue = async (method: ActionMethod, data?: unknown) => (await request(method, data)) === true;

/** Parses a response that is a JSON string. Returns null for an empty one. */
async function requestJson(method: ActionMethod, data?: unknown): Promise<unknown> {
  const response = await request(method, data);
  return typeof response === 'string' && response !== '' ? parseJson(response) : null;
}

const traffic = async (method: ActionMethod, onlyProxy: boolean) =>
  Traffic.read((await requestJson(method, onlyProxy)) ?? {});

/** A healthy core responds to some requests immediately, so they use a shorter timeout than the usual minutes. */
const shortTimeout = 10_000;
const isTruePromptly = (method: ActionMethod) => withTimeout(isTrue(method), () => false, shortTimeout);

export const coreController = {
  /** Also false if the core is gone or hung. */
  getIsInit: () => isTruePromptly('getIsInit'),

  async initCore(version: number): Promise<boolean> {
    await copyGeoData();
    return isTrue('initBrask', writeJson(InitParams({ homeDir: appPath.home, version })));
  },

  /** The configuration of a profile as the core reads it. */
  async getConfig(profileId: bigint): Promise<Record<string, unknown>> {
    const path = appPath.profile(profileId);
    const result = await service.invoke('getConfig', path);
    if (!result) throw new NoResponse();
    if (result.code !== 'success') {
      const isMissing = !(await bridge.call('file.stat', path));
      throw new Error(isMissing ? currentAppLocalizations().profileFileMissing : textOf(result.data));
    }
    // The core returns the rule list as `rule`; everywhere else it is `rules`.
    const { rule = null, ...config } = Object.fromEntries(map(json).read(result.data));
    return { ...config, rules: rule };
  },

  /** Returns an error message, an empty string for a valid file, or null if the core did not respond. */
  async validateConfig(path: string): Promise<string | null> {
    const response = await request('validateConfig', path);
    return response === null ? null : textOf(response);
  },

  async validateConfigContent(content: string | Uint8Array): Promise<string | null> {
    const path = appPath.temporaryFile();
    try {
      await bridge.call('file.write', path, content);
      return await coreController.validateConfig(path);
    } finally {
      await bridge.call('file.delete', path);
    }
  },

  setupConfig: (params: SetupParams) => command('setupConfig', writeJson(params)),

  /** Not an error if the core is not connected: it gets the settings with its next set-up. */
  updateConfig: async (params: UpdateParams) =>
    textOf((await request('updateConfig', writeJson(params))) ?? ''),

  /** Returns whether the core is now listening. If not, it has logged the reason. */
  startListener: async (): Promise<boolean> => {
    const response = await request('startListener');
    if (response === null) throw new NoResponse();
    return response === true;
  },
  /** Returns whether the core confirmed the stop. */
  stopListener: () => isTruePromptly('stopListener'),

  async getProxies(): Promise<ProxiesData> {
    const response = await request('getProxies');
    if (response === null) throw new NoResponse();
    return ProxiesData.read(response);
  },
  /** An empty proxy name leaves the choice to the group. */
  changeProxy: (groupName: string, proxyName: string) =>
    request('changeProxy', writeJson(ChangeProxyParams({ groupName, proxyName }))),
  /** The value is null if the core does not respond. */
  async getDelay(testUrl: string, proxyName: string): Promise<Delay> {
    const response = await requestJson(
      'asyncTestDelay',
      writeJson(DelayParams({ proxyName, timeout: delayTimeout, testUrl })),
    );
    return response === null ? Delay({ name: proxyName, url: testUrl, value: null }) : Delay.read(response);
  },

  /** Bytes transferred in the last second; with `onlyProxy`, only proxied traffic. */
  getTraffic: (onlyProxy: boolean) => traffic('getTraffic', onlyProxy),
  getTotalTraffic: (onlyProxy: boolean) => traffic('getTotalTraffic', onlyProxy),
  resetTraffic: () => request('resetTraffic'),

  getConnections: async () => Connections.read((await requestJson('getConnections')) ?? {}).connections,
  closeConnection: (id: string) => request('closeConnection', id),
  closeConnections: () => request('closeConnections'),
  resetConnections: () => request('resetConnections'),

  getExternalProviders: async () =>
    list(ExternalProvider).read((await requestJson('getExternalProviders')) ?? []),
  async getExternalProvider(name: string): Promise<ExternalProvider | null> {
    const response = await requestJson('getExternalProvider', name);
    return response === null ? null : ExternalProvider.read(response);
  },
  updateExternalProvider: (name: string) => command('updateExternalProvider', name),
  sideLoadExternalProvider: (providerName: string, data: string) =>
    command('sideLoadExternalProvider', writeJson(SideLoadParams({ providerName, data }))),
  updateGeoData: (geoType: string, geoName: string) =>
    command('updateGeoData', writeJson(UpdateGeoDataParams({ geoType, geoName }))),

  streamLogs: (on: boolean) => request(on ? 'startLog' : 'stopLog'),
  /** Memory in use, in bytes. */
  getMemory: async () => Number((await request('getMemory')) ?? 0),
  forceGc: () => request('forceGc'),
  deleteFile: async (path: string) => textOf((await request('deleteFile', path)) ?? ''),
  crash: () => request('crash'),
};

/**
 * Has the host copy the bundled geo databases to the home folder, since sending 5 MB would freeze a slow phone's screen.
 * Existing files may be newer, so they are kept.
 */
async function copyGeoData(): Promise<void> {
  try {
    for (const { fileName } of geoItems)
      if (!(await bridge.call('file.stat', fileName))) await bridge.call('file.copyBundled', fileName);
  } catch (error) {
    commonPrint.log(`Failed to initialize geo data: ${String(error)}`, 'error');
    throw error;
  }
}
