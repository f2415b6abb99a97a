/*
 * Tests how the settings document is read and written, and which routes the TUN device gets.
 * Reading has two levels of tolerance: some groups and fields fall back to defaults when they are
 * corrupt, while other errors reject the document and name the path of the bad value. The tests
 * move from lossless round trips through defaults and fallbacks to rejections. The route tests at
 * the end need no document; they call `withRouteMode` on a changed copy of the default TUN
 * settings.
 */
import { describe, expect, test } from 'vitest';
import { equal } from '../../values/equal.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { textOf } from '../../values/record.ts';
import { PatchBraskConfig, withRouteMode } from './core-settings.ts';
import { AppSettingProps, Config, DAVProps, defaultTheme, HotKeyAction, VpnProps } from './settings.ts';

/**
 * Sends a literal through JSON text and the app's own parser, so that `Config.read` gets the same
 * kind of input as from a stored document.
 */
const read = (source: unknown) => Config.read(parseJson(JSON.stringify(source)));

/**
 * Holds values that a careless writer would damage: an id above 2^53, a set, a map whose value
 * contains a comma, and text outside ASCII.
 */
const full = Config({
  currentProfileId: 300000000000000001n,
  hotKeyActions: [HotKeyAction({ action: 'mode', key: 65, modifiers: new Set(['shift', 'alt']) })],
  davProps: DAVProps({ uri: 'https://dav.example.org', user: 'me', password: 'hidden-word' }),
  vpnProps: { ...VpnProps(), ipv6: true },
  patchBraskConfig: PatchBraskConfig({ hosts: new Map([['a.example', '192.0.2.1, 192.0.2.2']]) }),
  excludeSSIDs: ['Office', '家'],
});

test('a document round-trips without loss, except that the password is never written', () => {
  const source = writeJson(full);
  // The id must appear as a bare number with all its digits, neither quoted nor rounded.
  expect(source).toContain('"currentProfileId":300000000000000001,');
  // `textOf` is checked as well, so the password cannot leak through the printable form of the
  // settings either.
  expect(source + textOf(full)).not.toContain('hidden-word');
  const again = Config.read(parseJson(source));
  expect(again.davProps?.password).toBe('');
  // The password is the one expected difference, so it is put back before the comparison.
  expect(equal({ ...again, davProps: full.davProps }, full)).toBe(true);
  // Only writing leaves the password out. One that is present in a document is still read.
  expect(read({ davProps: { uri: 'u', user: 'me', password: 'old' } }).davProps?.password).toBe('old');
});

test('a document written by the phone app round-trips key for key', () => {
  // The comparison is between strings, so the order of the keys matters, and a null such as `left`
  // must be written too. The policy lists `z` before `a` to show that maps are not sorted. All
  // whitespace is stripped from the source, including any inside values, so no value here may
  // contain a space.
  const source = `{"currentProfileId":300000000000000001,"overrideDns":true,
    "hotKeyActions":[{"action":"view","key":65,"modifiers":["capsLock"]}],
    "appSettingProps":{"locale":"zh_CN","dashboardWidgets":["outboundModeV2","intranetIp"],"onlyStatisticsProxy":true,
      "autoLaunch":true,"silentLaunch":true,"autoRun":true,"openLogs":true,"closeConnections":false,"testUrl":"t",
      "isAnimateToPage":false,"autoCheckUpdate":false,"showLabel":true,"disclaimerAccepted":true,"crashlyticsTip":true,
      "crashlytics":true,"minimizeOnExit":false,"hidden":true,"developerMode":true,"restoreStrategy":"override",
      "showTrayTitle":false},
    "davProps":{"uri":"u","user":"me","fileName":"b.zip"},
    "networkProps":{"systemProxy":false,"bypassDomain":["a"],"routeMode":"bypassPrivate","autoSetSystemDns":false,
      "appendSystemDns":true},
    "vpnProps":{"enable":false,"systemProxy":false,"ipv6":true,"allowBypass":false,"dnsHijacking":true,
      "accessControlProps":{"enable":true,"mode":"acceptSelected","acceptList":["a"],"rejectList":["b"],"sort":"time",
        "isFilterSystemApp":false,"isFilterNonInternetApp":false}},
    "themeProps":{"primaryColor":null,"primaryColors":[4292395203],"themeMode":"dark","schemeVariant":"fruitSalad",
      "pureBlack":true,"textScale":{"enable":true,"scale":1.2}},
    "proxiesStyleProps":{"type":"list","sortType":"delay","layout":"tight","iconStyle":"icon","cardType":"min"},
    "windowProps":{"width":800.5,"height":600.5,"top":1.5,"left":null},
    "patchBraskConfig":{"mixed-port":1,"socks-port":2,"port":3,"redir-port":4,"tproxy-port":5,"mode":"global",
      "allow-lan":true,"log-level":"silent","ipv6":true,"find-process-mode":"off","keep-alive-interval":6,
      "unified-delay":false,"tcp-concurrent":false,
      "tun":{"enable":true,"device":"d","auto-route":true,"stack":"gvisor","dns-hijack":[],"route-address":["r"]},
      "dns":{"enable":false,"listen":"l","prefer-h3":true,"use-hosts":false,"use-system-hosts":false,
        "respect-rules":true,"ipv6":true,"default-nameserver":["a"],"enhanced-mode":"redir-host","fake-ip-range":"r",
        "fake-ip-filter":["f"],"nameserver-policy":{"z":"1","a":"2"},"nameserver":["b"],"fallback":["c"],
        "proxy-server-nameserver":["d"],
        "fallback-filter":{"geoip":false,"geoip-code":"US","geosite":["g"],"ipcidr":[],"domain":[]}},
      "geox-url":{"mmdb":"m","asn":"a","geoip":"i","geosite":"s"},"geodata-loader":"standard","global-ua":"ua",
      "external-controller":"127.0.0.1:9090","hosts":{"h":"1"}},
    "excludeSSIDs":["Office"]}`.replaceAll(/\s/g, '');
  expect(writeJson(Config.read(parseJson(source)))).toBe(source);
});

test('an empty document gives the defaults; the default colour applies only if the whole theme is missing', () => {
  // The unknown key `version` is ignored.
  expect(equal(read({ version: 1 }), Config())).toBe(true);
  expect(read({}).themeProps.primaryColor).toBe(0xffd8c0c3);
  expect(read({ themeProps: {} }).themeProps.primaryColor).toBeNull();
});

test('corrupt lenient groups fall back to their defaults, and the rest is kept', () => {
  // One bad field resets its whole lenient group: `autoRun` costs the valid `locale`, and `stack`
  // costs `enable`. Elsewhere the damage stays smaller. The port 7891.9 is cut to 7891, an unknown
  // process mode takes its default, and a partial `geox-url` keeps its `mmdb` while the other
  // addresses are filled in.
  const config = read({
    overrideDns: true,
    appSettingProps: { autoRun: 'yes', locale: 'en' },
    themeProps: { pureBlack: 1 },
    patchBraskConfig: {
      'mixed-port': 7891.9,
      'find-process-mode': 'strict',
      tun: { enable: true, stack: 'other' },
      dns: { enable: false, 'fallback-filter': { geoip: 'yes' } },
      'geox-url': { mmdb: 'https://a.example/m' },
      'external-controller': '127.0.0.1:9090',
    },
  });
  expect(config).toMatchObject({
    overrideDns: true,
    appSettingProps: AppSettingProps(),
    themeProps: defaultTheme,
    patchBraskConfig: PatchBraskConfig({
      mixedPort: 7891,
      externalController: 'open',
      geoXUrl: { ...PatchBraskConfig().geoXUrl, mmdb: 'https://a.example/m' },
    }),
  });
  const cards = (dashboardWidgets: unknown) =>
    read({ appSettingProps: { openLogs: true, dashboardWidgets } });
  // One unknown card discards the whole list of cards, including the valid `networkSpeed`, but
  // `openLogs` in the same group survives.
  expect(cards(['networkSpeed', 'clock']).appSettingProps).toEqual(AppSettingProps({ openLogs: true }));
  // An empty list is a valid choice and must not be replaced by the default cards.
  expect(cards([]).appSettingProps.dashboardWidgets).toEqual([]);
});

// Paths use the serialized keys and carry no list index, hence `hotKeyActions.action`. A lenient
// group tolerates bad fields but must still be an object, so `tun: 'on'` and a list for
// `appSettingProps` fail. Quoted numbers are refused here, unlike in a profile's configuration.
test.each([
  [{ currentProfileId: '12' }, 'currentProfileId'],
  [{ appSettingProps: [] }, 'appSettingProps'],
  [{ networkProps: { systemProxy: 1 } }, 'networkProps.systemProxy'],
  [{ vpnProps: { accessControlProps: { mode: 'all' } } }, 'vpnProps.accessControlProps.mode'],
  [{ davProps: { user: 'me' } }, 'davProps.uri'],
  [{ hotKeyActions: [{ key: 65 }] }, 'hotKeyActions.action'],
  [{ patchBraskConfig: { 'mixed-port': '7890' } }, 'patchBraskConfig.mixed-port'],
  [{ patchBraskConfig: { mode: 'Rule' } }, 'patchBraskConfig.mode'],
  [{ patchBraskConfig: { 'external-controller': '0.0.0.0:9090' } }, 'patchBraskConfig.external-controller'],
  [{ patchBraskConfig: { tun: 'on' } }, 'patchBraskConfig.tun'],
  [{ excludeSSIDs: ['a', 1] }, 'excludeSSIDs'],
])('any other corruption fails the whole document: %j', (source, path) => {
  expect(() => read(source)).toThrowError(expect.objectContaining({ path }) as Error);
});

describe('the routes of the TUN device', () => {
  // A non-empty list of the user's own, so that each mode shows whether it keeps, ignores or
  // replaces it.
  const tun = { ...PatchBraskConfig().tun, routeAddress: ['192.0.2.0/24'] };

  test('are the user’s own, or automatic', () => {
    expect(withRouteMode(tun, 'config')).toEqual({ ...tun, autoRoute: false });
    // Without any routes of the user's own, the same mode has to switch to automatic routing.
    expect(withRouteMode({ ...tun, routeAddress: [] }, 'config').autoRoute).toBe(true);
  });

  test('or cover all public addresses exactly once', () => {
    const { routeAddress, autoRoute } = withRouteMode(tun, 'bypassPrivate');
    // IPv6 blocks, recognized by their colon, are left out of the count. An IPv4 block with prefix
    // n holds 2^(32-n) addresses: a /24 has 256, a /8 has 16,777,216.
    const sizes = routeAddress
      .filter((block) => !block.includes(':'))
      .map((block) => 2 ** (32 - Number(block.split('/')[1])));
    // The number of IPv4 addresses that stay outside the routes: three blocks of /8, two of /16,
    // one /12, one /4 and a single address, 319,946,753 in total.
    const left = 3 * 2 ** 24 + 2 * 2 ** 16 + 2 ** 20 + 2 ** 28 + 1;
    // The routed blocks must add up to the remaining 3,975,020,543 addresses. Dropping a block or
    // listing one twice would change the sum.
    expect(sizes.reduce((sum, size) => sum + size)).toBe(2 ** 32 - left);
    // The 82 blocks include the IPv6 ones. The set has the same size as the list, so no block is
    // repeated, and automatic routing is off because the list replaces it.
    expect([routeAddress.length, new Set(routeAddress).size, autoRoute]).toEqual([82, 82, false]);
  });
});
