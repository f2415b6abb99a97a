/** Merges the user's settings into a profile. Returns the YAML that the core runs, and its fingerprint. */
import { textOf } from '../../../values/record.ts';
import { writeYaml } from '../../../values/yaml.ts';
import { md5Hex } from '../../common/md5.ts';
import { ExternalControllerStatus, type Tun } from '../../models/core-settings.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import type { MakeRealProfileState } from '../../models/task-data.ts';
import { mergeDns, mergeHosts } from './dns.ts';
import { mapIn, type YamlMap } from './parts.ts';
import { mergeRules } from './rules.ts';

/** The output is deterministic: the profile's keys keep their position, and new keys are appended. */
export function finalConfig(state: MakeRealProfileState): { yaml: string; md5: string } {
  // The profile is spread first, so every key set after it overrides the profile's value without
  // moving it. Parts that are merged read from `raw`, never from the half-built result.
  const { rawConfig: raw, realPatchConfig: patch } = state;
  const config: YamlMap = {
    ...raw,
    'external-controller': ExternalControllerStatus.wire[patch.externalController],
    'external-ui': '',
    'interface-name': '',
    'external-ui-url': '',
    'tcp-concurrent': patch.tcpConcurrent,
    'unified-delay': patch.unifiedDelay,
    ipv6: patch.ipv6,
    'log-level': patch.logLevel,
    port: patch.port,
    'socks-port': patch.socksPort,
    'keep-alive-interval': patch.keepAliveInterval,
    'mixed-port': patch.mixedPort,
    'redir-port': patch.redirPort,
    'tproxy-port': patch.tproxyPort,
    'find-process-mode': patch.findProcessMode,
    'allow-lan': patch.allowLan,
    mode: patch.mode,
    tun: mergeTun(mapIn(raw, 'tun'), patch.tun),
    'geodata-loader': patch.geodataLoader,
    ...withStringPorts(mapIn(raw, 'sniffer')),
    profile: { ...mapIn(raw, 'profile'), 'store-selected': false },
    ...withCachePaths(raw, 'proxy-providers', cacheFolder(state, 'proxies')),
    ...withCachePaths(raw, 'rule-providers', cacheFolder(state, 'rules')),
    'geox-url': {
      mmdb: patch.geoXUrl.mmdb,
      asn: patch.geoXUrl.asn,
      geoip: patch.geoXUrl.geoip,
      geosite: patch.geoXUrl.geosite,
    },
    'global-ua': patch.globalUa ?? state.defaultUA,
    hosts: mergeHosts(raw, patch.hosts),
    dns: mergeDns(mapIn(raw, 'dns'), { ...state, dns: patch.dns }),
    ...(state.proxyGroups.length > 0 && { 'proxy-groups': state.proxyGroups.map(ProxyGroup.write) }),
    rules: mergeRules(raw, state),
  };
  // The fingerprint covers the exact text that is returned, so equal input gives an equal
  // fingerprint.
  const yaml = writeYaml(config);
  return { yaml, md5: md5Hex(yaml) };
}

/**
 * The user's values win, and other keys of the profile, such as `mtu`, are kept. Null spreads to
 * nothing.
 */
const mergeTun = (own: YamlMap | null, tun: Tun): YamlMap => ({
  ...own,
  enable: tun.enable,
  device: tun.device,
  'dns-hijack': tun.dnsHijack,
  stack: tun.stack,
  'route-address': tun.routeAddress,
  'auto-route': tun.autoRoute,
});

/** The core accepts sniffer ports only as strings. */
function withStringPorts(sniffer: YamlMap | null): YamlMap {
  // Without a `sniff` part no key is returned, so the profile's sniffer, if there is one, stays as
  // it is and none is added.
  const sniff = sniffer && mapIn(sniffer, 'sniff');
  if (!sniff) return {};
  return { sniffer: { ...sniffer, sniff: mapValues(sniff, portsAsStrings) } };
}

function portsAsStrings(protocol: unknown): unknown {
  // The entry may be null or not an object at all; both give undefined here and are returned
  // unchanged.
  const ports = (protocol as YamlMap | null)?.ports;
  // [443, '8443-8444'] becomes ['443', '8443-8444']. Ports that are not a list are left alone.
  return Array.isArray(ports) ? { ...(protocol as YamlMap), ports: ports.map(textOf) } : protocol;
}

/**
 * For example `/home/profiles/providers/42/proxies` for profile 42.
 */
const cacheFolder = ({ profilesPath, profileId }: MakeRealProfileState, kind: string) =>
  `${profilesPath}/providers/${profileId}/${kind}`;

/** Each profile caches its downloaded provider lists in its own folder. */
function withCachePaths(config: YamlMap, key: string, folder: string): YamlMap {
  const providers = mapIn(config, key);
  // Returning no key keeps the configuration from gaining an empty provider map.
  if (!providers) return {};
  const withPath = (provider: unknown): unknown => {
    // A null provider is read as an empty object, has no type, and is therefore returned as it
    // was.
    const { type, url } = (provider ?? {}) as YamlMap;
    if (type !== 'http' || url == null) return provider;
    // The new path comes after the spread and replaces the provider's own. Hashing the address
    // gives a name without slashes; the same address leads to the same file, and a changed one to
    // a new file.
    return { ...(provider as YamlMap), path: `${folder}/${md5Hex(textOf(url))}` };
  };
  return { [key]: mapValues(providers, withPath) };
}

/**
 * Builds a new object and leaves `map` as it is, since the raw profile belongs to the caller.
 */
const mapValues = (map: YamlMap, change: (value: unknown) => unknown): YamlMap =>
  Object.fromEntries(Object.entries(map).map(([key, value]) => [key, change(value)]));
