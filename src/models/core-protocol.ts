/** The protocol between app and core: requests and their parameters, responses, and events. */
import { bool, choice, int, json, kebab, map, record, text, textOf, type Of } from '../../values/record.ts';
import { failure, success, type Result } from '../common/result.ts';
import { ExternalControllerStatus, FindProcessMode, Mode, Tun } from './core-settings.ts';
import { LogLevel } from './log.ts';

export const ActionMethod = choice('ActionMethod', [
  'message',
  'initBrask',
  'getIsInit',
  'forceGc',
  'shutdown',
  'validateConfig',
  'updateConfig',
  'getConfig',
  'getProxies',
  'changeProxy',
  'getTraffic',
  'getTotalTraffic',
  'resetTraffic',
  'asyncTestDelay',
  'getConnections',
  'closeConnections',
  'resetConnections',
  'closeConnection',
  'getExternalProviders',
  'getExternalProvider',
  'updateGeoData',
  'updateExternalProvider',
  'sideLoadExternalProvider',
  'startLog',
  'stopLog',
  'startListener',
  'stopListener',
  'getCountryCode',
  'getMemory',
  'crash',
  'setupConfig',
  'deleteFile',
  'setState',
  'startTun',
  'stopTun',
  'getRunTime',
  'updateDns',
  'getAndroidVpnOptions',
  'getCurrentProfileName',
]);
export type ActionMethod = Of<typeof ActionMethod>;

/** A parameter record is sent in `data` as a JSON string. */
export const ActionRequest = record('ActionRequest', { method: ActionMethod, data: json.or(null), id: text });
export type ActionRequest = Of<typeof ActionRequest>;

const ResultType = choice('ResultType', { success: 0, error: -1 });

export const ActionResult = record('ActionResult', {
  method: ActionMethod,
  data: json.or(null),
  id: text.or(null),
  code: ResultType.or('success'),
});
export type ActionResult = Of<typeof ActionResult>;

export const resultOf = ({ code, data }: ActionResult): Result<unknown> =>
  code === 'success' ? success(data) : failure(textOf(data));

/** Pushed by the core as the data of an `ActionResult`. */
export const CoreEvent = record('CoreEvent', {
  type: choice('CoreEventType', ['log', 'delay', 'request', 'loaded', 'crash']),
  data: json.or(null),
});
export type CoreEvent = Of<typeof CoreEvent>;

/** `version` is the device's Android SDK level. */
export const InitParams = record('InitParams', { homeDir: text, version: int }, kebab);
export type InitParams = Of<typeof InitParams>;

export const SetupParams = record('SetupParams', { selectedMap: map(text), testUrl: text }, kebab);
export type SetupParams = Of<typeof SetupParams>;

export const UpdateParams = record(
  'UpdateParams',
  {
    tun: Tun,
    mixedPort: int,
    allowLan: bool,
    findProcessMode: FindProcessMode,
    mode: Mode,
    logLevel: LogLevel,
    ipv6: bool,
    tcpConcurrent: bool,
    externalController: ExternalControllerStatus,
    unifiedDelay: bool,
  },
  kebab,
);
export type UpdateParams = Of<typeof UpdateParams>;

export const ChangeProxyParams = record('ChangeProxyParams', { groupName: text, proxyName: text }, kebab);
export type ChangeProxyParams = Of<typeof ChangeProxyParams>;

export const UpdateGeoDataParams = record('UpdateGeoDataParams', { geoType: text, geoName: text }, kebab);
export type UpdateGeoDataParams = Of<typeof UpdateGeoDataParams>;
