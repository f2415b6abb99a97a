/** Every question and order that the app has for the proxy core. */
import { bridge, host } from '../../bridge/client.ts';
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

/** The core is not connected, or did not answer. */
export class NoAnswer extends Error {
  constructor() {
    super(currentAppLocalizations().coreNoAnswer);
  }
}

const delayLimit = 5000;
const DelayParams = record('DelayParams', { proxyName: text, timeout: int, testUrl: text }, kebab);
const SideLoadParams = record('SideLoadParams', { providerName: text, data: text });
const Connections = record('Connections', { connections: list(TrackerInfo).or([]) });

/** What the core answers as data; none without an answer. */
async function ask(method: ActionMethod, data?: unknown): Promise<unknown> {
  return (await service.invoke(method, data))?.data ?? null;
}

/** An order that is answered by an empty text, or by what went wrong. */
async function order(method: ActionMethod, data?: unknown): Promise<string> {
  const answer = await ask(method, data);
  if (answer === null) throw new NoAnswer();
  return textOf(answer);
}

const isTrue = async (method: ActionMethod, data?: unknown) => (await ask(method, data)) === true;

/** An answer that is JSON inside a text; none for an empty one. */
async function askJson(method: ActionMethod, data?: unknown): Promise<unknown> {
  const answer = await ask(method, data);
  return typeof answer === 'string' && answer !== '' ? parseJson(answer) : null;
}

const traffic = async (method: ActionMethod, onlyProxy: boolean) =>
  Traffic.read((await askJson(method, onlyProxy)) ?? {});

/** A sound core answers some requests at once, so for them the usual limit of minutes is not waited for. */
const promptLimit = 10_000;
const isTruePromptly = (method: ActionMethod) => withTimeout(isTrue(method), () => false, promptLimit);

export const coreController = {
  /** Also false for a core that is gone or hangs. */
  getIsInit: () => isTruePromptly('getIsInit'),

  async initCore(version: number): Promise<boolean> {
    await copyGeoData();
    return isTrue('initBrask', writeJson(InitParams({ homeDir: appPath.home, version })));
  },

  /** The configuration of a profile as the core reads it. */
  async getConfig(profileId: bigint): Promise<Record<string, unknown>> {
    const path = appPath.profile(profileId);
    const result = await service.invoke('getConfig', path);
    if (!result) throw new NoAnswer();
    if (result.code !== 'success') {
      const isMissing = !(await bridge.call('file.stat', path));
      throw new Error(isMissing ? currentAppLocalizations().profileFileMissing : textOf(result.data));
    }
    // The core names the list differently from everybody else.
    const { rule = null, ...config } = Object.fromEntries(map(json).read(result.data));
    return { ...config, rules: rule };
  },

  /** An empty text for a valid file, else what is wrong with it; none without an answer. */
  async validateConfig(path: string): Promise<string | null> {
    const answer = await ask('validateConfig', path);
    return answer === null ? null : textOf(answer);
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

  setupConfig: (params: SetupParams) => order('setupConfig', writeJson(params)),

  /** Nothing is wrong when no core is connected: it gets the settings with its next set-up. */
  updateConfig: async (params: UpdateParams) => textOf((await ask('updateConfig', writeJson(params))) ?? ''),

  /** Whether the core now listens. */
  startListener: () => isTrue('startListener'),
  /** Whether the core has confirmed it. */
  stopListener: () => isTruePromptly('stopListener'),

  async getProxies(): Promise<ProxiesData> {
    const answer = await ask('getProxies');
    return answer === null ? ProxiesData({ proxies: new Map(), all: [] }) : ProxiesData.read(answer);
  },
  /** An empty proxy name leaves the choice to the group. */
  changeProxy: (groupName: string, proxyName: string) =>
    ask('changeProxy', writeJson(ChangeProxyParams({ groupName, proxyName }))),
  async getDelay(testUrl: string, proxyName: string): Promise<Delay> {
    const answer = await askJson(
      'asyncTestDelay',
      writeJson(DelayParams({ proxyName, timeout: delayLimit, testUrl })),
    );
    return answer === null ? Delay({ name: proxyName, url: testUrl, value: -1 }) : Delay.read(answer);
  },

  /** Bytes of the last second, or only those that went through a proxy. */
  getTraffic: (onlyProxy: boolean) => traffic('getTraffic', onlyProxy),
  getTotalTraffic: (onlyProxy: boolean) => traffic('getTotalTraffic', onlyProxy),
  resetTraffic: () => ask('resetTraffic'),

  getConnections: async () => Connections.read((await askJson('getConnections')) ?? {}).connections,
  closeConnection: (id: string) => ask('closeConnection', id),
  closeConnections: () => ask('closeConnections'),
  resetConnections: () => ask('resetConnections'),

  getExternalProviders: async () =>
    list(ExternalProvider).read((await askJson('getExternalProviders')) ?? []),
  async getExternalProvider(name: string): Promise<ExternalProvider | null> {
    const answer = await askJson('getExternalProvider', name);
    return answer === null ? null : ExternalProvider.read(answer);
  },
  updateExternalProvider: (name: string) => order('updateExternalProvider', name),
  sideLoadExternalProvider: (providerName: string, data: string) =>
    order('sideLoadExternalProvider', writeJson(SideLoadParams({ providerName, data }))),
  updateGeoData: (geoType: string, geoName: string) =>
    order('updateGeoData', writeJson(UpdateGeoDataParams({ geoType, geoName }))),

  streamLogs: (on: boolean) => ask(on ? 'startLog' : 'stopLog'),
  /** Memory in use, in bytes. */
  getMemory: async () => Number((await ask('getMemory')) ?? 0),
  forceGc: () => ask('forceGc'),
  deleteFile: async (path: string) => textOf((await ask('deleteFile', path)) ?? ''),
  crash: () => ask('crash'),
};

/** Puts the geo databases that the app ships into place; one that is there, perhaps newer, stays. */
async function copyGeoData(): Promise<void> {
  try {
    for (const { fileName } of geoItems) {
      const path = `${appPath.home}/${fileName}`;
      if (await bridge.call('file.stat', path)) continue;
      const asset = await fetch(`${host.address.address}/data/${fileName}`);
      if (!asset.ok) throw new Error(`${fileName} is missing`);
      await bridge.call('file.write', path, new Uint8Array(await asset.arrayBuffer()));
    }
  } catch (error) {
    commonPrint.log(`Failed to initialize geo data: ${String(error)}`, 'error');
    throw error;
  }
}
