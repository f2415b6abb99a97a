/** The settings document: all user settings, in groups. */
import { bool, choice, int, int64, list, real, record, set, text, type Of } from '../../values/record.ts';
import { AccessControlProps } from './access-control.ts';
import { PatchBraskConfig, RouteMode } from './core-settings.ts';

export const DashboardWidget = choice('DashboardWidget', [
  'networkSpeed',
  'outboundModeV2',
  'outboundMode',
  'trafficUsage',
  'networkDetection',
  'tunButton',
  'vpnButton',
  'systemProxyButton',
  'intranetIp',
  'memoryInfo',
]);
export type DashboardWidget = Of<typeof DashboardWidget>;

/** Whether a restored backup is merged with the existing data (`compatible`) or replaces it (`override`). */
export const RestoreStrategy = choice('RestoreStrategy', ['compatible', 'override']);
export type RestoreStrategy = Of<typeof RestoreStrategy>;
export const RestoreOption = choice('RestoreOption', ['all', 'onlyProfiles']);
export type RestoreOption = Of<typeof RestoreOption>;

export const AppSettingProps = record('AppSettingProps', {
  /** Null means the device's language. */
  locale: text.or(null),
  dashboardWidgets: list(DashboardWidget).lenient([
    'networkSpeed',
    'systemProxyButton',
    'tunButton',
    'outboundMode',
    'networkDetection',
    'trafficUsage',
    'intranetIp',
  ]),
  onlyStatisticsProxy: bool.or(false),
  autoLaunch: bool.or(false),
  silentLaunch: bool.or(false),
  autoRun: bool.or(false),
  openLogs: bool.or(false),
  closeConnections: bool.or(true),
  testUrl: text.or('https://cp.cloudflare.com/generate_204'),
  isAnimateToPage: bool.or(true),
  autoCheckUpdate: bool.or(true),
  showLabel: bool.or(false),
  disclaimerAccepted: bool.or(false),
  crashlyticsTip: bool.or(false),
  crashlytics: bool.or(false),
  minimizeOnExit: bool.or(true),
  hidden: bool.or(false),
  developerMode: bool.or(false),
  restoreStrategy: RestoreStrategy.or('compatible'),
  showTrayTitle: bool.or(true),
});
export type AppSettingProps = Of<typeof AppSettingProps>;

export const NetworkProps = record('NetworkProps', {
  systemProxy: bool.or(true),
  bypassDomain: list(text).or([
    '*baidu.com',
    '*qq.com',
    '*taobao.com',
    '*weibo.com',
    'www.bilibili.com',
    'localhost',
    '*.local',
    '127.*',
    '10.*',
    '172.16.*',
    '172.17.*',
    '172.18.*',
    '172.19.*',
    '172.2*',
    '172.30.*',
    '172.31.*',
    '192.168.*',
  ]),
  routeMode: RouteMode.or('config'),
  autoSetSystemDns: bool.or(true),
  appendSystemDns: bool.or(false),
});
export type NetworkProps = Of<typeof NetworkProps>;

export const VpnProps = record('VpnProps', {
  enable: bool.or(true),
  systemProxy: bool.or(true),
  ipv6: bool.or(false),
  allowBypass: bool.or(true),
  dnsHijacking: bool.or(false),
  accessControlProps: AccessControlProps.or(AccessControlProps()),
});
export type VpnProps = Of<typeof VpnProps>;

export const ThemeMode = choice('ThemeMode', ['system', 'light', 'dark']);
export type ThemeMode = Of<typeof ThemeMode>;
export const SchemeVariant = choice('SchemeVariant', [
  'tonalSpot',
  'fidelity',
  'monochrome',
  'neutral',
  'vibrant',
  'expressive',
  'content',
  'rainbow',
  'fruitSalad',
]);
export type SchemeVariant = Of<typeof SchemeVariant>;

export const TextScale = record('TextScale', { enable: bool.or(false), scale: real.or(1) });
export type TextScale = Of<typeof TextScale>;

/** Colours are ARGB integers. */
export const ThemeProps = record('ThemeProps', {
  /** Null means the system colour. */
  primaryColor: int.or(null),
  primaryColors: list(int).or([
    0xff795548, 0xff03a9f4, 0xffffff00, 0xffbbc9cc, 0xffabd397, 0xffd8c0c3, 0xff665390,
  ]),
  themeMode: ThemeMode.or('system'),
  schemeVariant: SchemeVariant.or('content'),
  pureBlack: bool.or(false),
  textScale: TextScale.or(TextScale()),
});
export type ThemeProps = Of<typeof ThemeProps>;

/** The theme until the user chooses one. */
export const defaultTheme: ThemeProps = ThemeProps({ primaryColor: 0xffd8c0c3 });

export const ProxiesType = choice('ProxiesType', ['tab', 'list']);
export type ProxiesType = Of<typeof ProxiesType>;
export const ProxiesSortType = choice('ProxiesSortType', ['none', 'delay', 'name']);
export type ProxiesSortType = Of<typeof ProxiesSortType>;
export const ProxiesLayout = choice('ProxiesLayout', ['loose', 'standard', 'tight']);
export type ProxiesLayout = Of<typeof ProxiesLayout>;
export const ProxiesIconStyle = choice('ProxiesIconStyle', ['none', 'standard', 'icon']);
export type ProxiesIconStyle = Of<typeof ProxiesIconStyle>;
export const ProxyCardType = choice('ProxyCardType', ['expand', 'shrink', 'min']);
export type ProxyCardType = Of<typeof ProxyCardType>;

export const ProxiesStyleProps = record('ProxiesStyleProps', {
  type: ProxiesType.or('tab'),
  sortType: ProxiesSortType.or('none'),
  layout: ProxiesLayout.or('standard'),
  iconStyle: ProxiesIconStyle.or('standard'),
  cardType: ProxyCardType.or('expand'),
});
export type ProxiesStyleProps = Of<typeof ProxiesStyleProps>;

/** Size and position of a desktop window. */
export const WindowProps = record('WindowProps', {
  width: real.or(0),
  height: real.or(0),
  top: real.or(null),
  left: real.or(null),
});
export type WindowProps = Of<typeof WindowProps>;

/** The WebDAV server for backups. The password is kept in secure storage; only old documents contain it. */
export const DAVProps = record('DAVProps', {
  uri: text,
  user: text,
  password: text.or('').secret(),
  fileName: text.or('backup.zip'),
});
export type DAVProps = Of<typeof DAVProps>;

const HotAction = choice('HotAction', ['start', 'view', 'mode', 'proxy', 'tun']);
type HotAction = Of<typeof HotAction>;
export const KeyboardModifier = choice('KeyboardModifier', [
  'alt',
  'capsLock',
  'control',
  'fn',
  'meta',
  'shift',
]);
export type KeyboardModifier = Of<typeof KeyboardModifier>;

export const HotKeyAction = record('HotKeyAction', {
  action: HotAction,
  key: int.or(null),
  modifiers: set(KeyboardModifier).or(new Set<KeyboardModifier>()),
});
export type HotKeyAction = Of<typeof HotKeyAction>;

export const Config = record('Config', {
  currentProfileId: int64.or(null),
  overrideDns: bool.or(false),
  hotKeyActions: list(HotKeyAction).or([]),
  appSettingProps: AppSettingProps.lenient(AppSettingProps()),
  davProps: DAVProps.or(null),
  networkProps: NetworkProps.or(NetworkProps()),
  vpnProps: VpnProps.or(VpnProps()),
  themeProps: ThemeProps.lenient(defaultTheme),
  proxiesStyleProps: ProxiesStyleProps.or(ProxiesStyleProps()),
  windowProps: WindowProps.or(WindowProps()),
  patchBraskConfig: PatchBraskConfig.or(PatchBraskConfig()),
  excludeSSIDs: list(text).or([]),
});
export type Config = Of<typeof Config>;
