/** The core settings that override every profile. Their JSON keys are the core's own. */
import { bool, choice, int, kebab, list, map, record, text, type Of } from '../../values/record.ts';
import { LogLevel } from './log.ts';
import { publicRoutes } from './public-routes.ts';

export const Mode = choice('Mode', ['rule', 'global', 'direct']);
export type Mode = Of<typeof Mode>;
export const FindProcessMode = choice('FindProcessMode', ['always', 'off']);
export type FindProcessMode = Of<typeof FindProcessMode>;
const GeodataLoader = choice('GeodataLoader', ['standard', 'memconservative']);
type GeodataLoader = Of<typeof GeodataLoader>;
/** Serialized as the listen address of the core's controller. */
export const ExternalControllerStatus = choice('ExternalControllerStatus', {
  close: '',
  open: '127.0.0.1:9090',
});
export type ExternalControllerStatus = Of<typeof ExternalControllerStatus>;
export const TunStack = choice('TunStack', ['gvisor', 'system', 'mixed']);
export type TunStack = Of<typeof TunStack>;
export const DnsMode = choice('DnsMode', {
  normal: 'normal',
  fakeIp: 'fake-ip',
  redirHost: 'redir-host',
  hosts: 'hosts',
});
export type DnsMode = Of<typeof DnsMode>;
export const RouteMode = choice('RouteMode', ['bypassPrivate', 'config']);
export type RouteMode = Of<typeof RouteMode>;

export const Tun = record(
  'Tun',
  {
    enable: bool.or(false),
    device: text.or('Lumvane'),
    autoRoute: bool.or(false),
    stack: TunStack.or('mixed'),
    dnsHijack: list(text).or(['any:53']),
    routeAddress: list(text).or([]),
  },
  kebab,
);
export type Tun = Of<typeof Tun>;

/** The TUN settings sent to the core. The route mode selects the routes; auto-route is on only if there are none. */
export function withRouteMode(tun: Tun, mode: RouteMode): Tun {
  const routeAddress = mode === 'bypassPrivate' ? publicRoutes : tun.routeAddress;
  return { ...tun, routeAddress, autoRoute: routeAddress.length === 0 };
}

const FallbackFilter = record(
  'FallbackFilter',
  {
    geoip: bool.or(true),
    geoipCode: text.or('CN'),
    geosite: list(text).or([]),
    ipcidr: list(text).or(['240.0.0.0/4']),
    domain: list(text).or(['+.wikipedia.org', '+.google.com', '+.youtube.com']),
  },
  kebab,
);
type FallbackFilter = Of<typeof FallbackFilter>;

const plainResolver = '119.29.29.29';
const secureResolver = 'https://1.12.12.12/dns-query';

export const Dns = record(
  'Dns',
  {
    enable: bool.or(true),
    listen: text.or('0.0.0.0:1053'),
    preferH3: bool.or(false),
    useHosts: bool.or(true),
    useSystemHosts: bool.or(true),
    respectRules: bool.or(false),
    ipv6: bool.or(false),
    defaultNameserver: list(text).or([plainResolver]),
    enhancedMode: DnsMode.or('fakeIp'),
    fakeIpRange: text.or('198.18.0.1/16'),
    fakeIpFilter: list(text).or(['*.lan', 'pool.ntp.org']),
    nameserverPolicy: map(text).or(
      new Map([
        ['www.baidu.com', plainResolver],
        ['+.office.internal', '10.0.0.1'],
        ['geosite:cn', secureResolver],
      ]),
    ),
    nameserver: list(text).or([secureResolver, 'https://doh.360.cn/dns-query']),
    fallback: list(text).or(['tls://9.9.9.9', 'tls://1.0.0.1']),
    proxyServerNameserver: list(text).or([secureResolver]),
    fallbackFilter: FallbackFilter.or(FallbackFilter()),
  },
  kebab,
);
export type Dns = Of<typeof Dns>;

const geoData = 'https://geodata.example.org/latest';

/** Where the core downloads its geo databases. */
export const GeoXUrl = record('GeoXUrl', {
  mmdb: text.or(`${geoData}/geoip.metadb`),
  asn: text.or(`${geoData}/GeoLite2-ASN.mmdb`),
  geoip: text.or(`${geoData}/geoip.dat`),
  geosite: text.or(`${geoData}/geosite.dat`),
});
export type GeoXUrl = Of<typeof GeoXUrl>;

export const PatchBraskConfig = record(
  'PatchBraskConfig',
  {
    mixedPort: int.or(7890),
    socksPort: int.or(0),
    port: int.or(0),
    redirPort: int.or(0),
    tproxyPort: int.or(0),
    mode: Mode.or('rule'),
    allowLan: bool.or(false),
    logLevel: LogLevel.or('error'),
    ipv6: bool.or(false),
    findProcessMode: FindProcessMode.lenient('always'),
    keepAliveInterval: int.or(30),
    unifiedDelay: bool.or(true),
    tcpConcurrent: bool.or(true),
    tun: Tun.lenient(Tun()),
    dns: Dns.lenient(Dns()),
    geoXUrl: GeoXUrl.lenient(GeoXUrl()).as('geox-url'),
    geodataLoader: GeodataLoader.or('memconservative'),
    /** Null means the app's own user agent. */
    globalUa: text.or(null),
    externalController: ExternalControllerStatus.or('close'),
    hosts: map(text).or(new Map()),
  },
  kebab,
);
export type PatchBraskConfig = Of<typeof PatchBraskConfig>;
