import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { storeActionProvider } from '../../actions/store-action.ts';
import { connectHost } from '../../component-host.ts';
import { preferences } from '../../native/preferences.ts';
import { configProvider } from '../../providers/settings.ts';
import { Config } from '../../models/settings.ts';
import { showPage } from '../show-page.testing.tsx';
import { ConfigView } from './ConfigView.tsx';
import { DnsListView } from './DnsListView.tsx';
import { NetworkListView } from './NetworkListView.tsx';

let host: Awaited<ReturnType<typeof connectHost>>;
beforeEach(async () => {
  host = await connectHost();
});
afterEach(() => host.stop());

type Change = (row: string) => Promise<void>;

const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) }).last();

const flip: Change = (name) =>
  page
    .getByRole('switch', { name: new RegExp(`^${name}`) })
    .last()
    .click();
const pick =
  (option: string): Change =>
  async (name) => {
    await row(name).click();
    await page.getByRole('radio', { name: option, exact: true }).click();
  };
const type =
  (text: string): Change =>
  async (name) => {
    await row(name).click();
    await page.getByRole('textbox', { name }).fill(text);
    await page.getByRole('button', { name: 'Submit' }).click();
  };
const add =
  (value: string, key?: string): Change =>
  async (name) => {
    await row(name).click();
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    if (key) await page.getByRole('textbox', { name: 'Key' }).fill(key);
    await page.getByRole('textbox', { name: 'Value' }).fill(value);
    await page.getByRole('button', { name: 'Confirm' }).click();
    await page.getByRole('button', { name: 'Back' }).last().click();
  };

const patch = 'patchBraskConfig';
const dns = `${patch}.dns`;
const filter = `${dns}.fallbackFilter`;

interface Page {
  view: ReactNode;
  /** Row, what is done with it, the one setting that changes, and its new value. */
  rows: [name: string, change: Change, path: string, value: unknown][];
}

const cases: Record<string, Page> = {
  basic: {
    view: <ConfigView />,
    rows: [
      ['LogLevel', pick('debug'), `${patch}.logLevel`, 'debug'],
      ['UA', pick('brask-pocket/0.19.23'), `${patch}.globalUa`, 'brask-pocket/0.19.23'],
      ['UA', pick('Default'), `${patch}.globalUa`, null],
      ['Test url', type('ftp://a.example'), 'appSettingProps.testUrl', 'ftp://a.example'],
      ['Hosts', add('192.0.2.1', 'a.example'), `${patch}.hosts`, new Map([['a.example', '192.0.2.1']])],
      ['IPv6', flip, `${patch}.ipv6`, true],
      ['AllowLan', flip, `${patch}.allowLan`, true],
      ['Unified delay', flip, `${patch}.unifiedDelay`, false],
      ['Append System DNS', flip, 'networkProps.appendSystemDns', true],
      ['Find process', flip, `${patch}.findProcessMode`, 'off'],
      ['TCP concurrent', flip, `${patch}.tcpConcurrent`, false],
      ['Geo Low Memory Mode', flip, `${patch}.geodataLoader`, 'standard'],
      ['ExternalController', flip, `${patch}.externalController`, 'open'],
    ],
  },
  network: {
    view: <NetworkListView />,
    rows: [
      ['VPN', flip, 'vpnProps.enable', false],
      ['System proxy', flip, 'vpnProps.systemProxy', false],
      ['Bypass domain', add('*.example'), 'networkProps.bypassDomain', expect.arrayContaining(['*.example'])],
      ['Allow applications to bypass VPN', flip, 'vpnProps.allowBypass', false],
      ['IPv6', flip, 'vpnProps.ipv6', true],
      ['DNS hijacking', flip, 'vpnProps.dnsHijacking', true],
      ['Stack mode', pick('gvisor'), `${patch}.tun.stack`, 'gvisor'],
      ['Route address', add('192.0.2.0/24'), `${patch}.tun.routeAddress`, ['192.0.2.0/24']],
      ['Route mode', pick('Bypass private route address'), 'networkProps.routeMode', 'bypassPrivate'],
    ],
  },
  dns: {
    view: <DnsListView />,
    rows: [
      ['Override Dns', flip, 'overrideDns', true],
      ['Status', flip, `${dns}.enable`, false],
      ['Listen', type(' '), `${dns}.listen`, ' '],
      ['Use hosts', flip, `${dns}.useHosts`, false],
      ['Use system hosts', flip, `${dns}.useSystemHosts`, false],
      ['IPv6', flip, `${dns}.ipv6`, true],
      ['Respect rules', flip, `${dns}.respectRules`, true],
      ['PreferH3', flip, `${dns}.preferH3`, true],
      ['DNS mode', pick('redirHost'), `${dns}.enhancedMode`, 'redirHost'],
      ['Fakeip range', type('198.18.0.1/15'), `${dns}.fakeIpRange`, '198.18.0.1/15'],
      ['Fakeip filter', add('a'), `${dns}.fakeIpFilter`, ['*.lan', 'pool.ntp.org', 'a']],
      ['Default nameserver', add('a'), `${dns}.defaultNameserver`, expect.arrayContaining(['a'])],
      ['Nameserver policy', add('a', 'b'), `${dns}.nameserverPolicy`, expect.any(Map)],
      ['Nameserver For', add('a'), `${dns}.nameserver`, expect.arrayContaining(['a'])],
      ['Fallback', add('a'), `${dns}.fallback`, expect.arrayContaining(['a'])],
      ['Proxy nameserver', add('a'), `${dns}.proxyServerNameserver`, expect.arrayContaining(['a'])],
      ['Geoip', flip, `${filter}.geoip`, false],
      ['Geoip code', type('JP'), `${filter}.geoipCode`, 'JP'],
      ['Geosite', add('a'), `${filter}.geosite`, ['a']],
      ['Ipcidr', add('a'), `${filter}.ipcidr`, ['240.0.0.0/4', 'a']],
      ['Domain', add('a'), `${filter}.domain`, expect.arrayContaining(['a'])],
    ],
  },
};

/** The settings, each under its path. */
function flat(config: object, before = ''): Map<string, unknown> {
  return new Map(
    Object.entries(config).flatMap(([name, value]: [string, unknown]) =>
      value instanceof Object && '$kind' in value
        ? [...flat(value, `${before}${name}.`)]
        : [[`${before}${name}`, value]],
    ),
  );
}

const changed = (before: Config, after: Config) => {
  const old = flat(before);
  return [...flat(after)].filter(([path, value]) => old.get(path) !== value);
};

test.each(Object.entries(cases))(
  'each row of %s changes its own setting, for good',
  async (_name, { view, rows }) => {
    const { store } = await showPage(view);
    for (const [name, change, path, value] of rows) {
      const before = store.get(configProvider);
      await change(name);
      await expect
        .poll(() => changed(before, store.get(configProvider)), { message: name })
        .toEqual([[path, value]]);
    }
    const settings = store.get(storeActionProvider);
    settings.savePreferencesDebounce();
    await settings.savePreferencesNow();
    expect(Config.read(await preferences.getConfigMap())).toEqual(store.get(configProvider));
  },
);

test('a dismissed choice changes nothing, not even where none is an option', async () => {
  const { store } = await showPage(<ConfigView />);
  await pick('brask-desk/v2.4.2')('UA');
  const before = store.get(configProvider);
  for (const name of ['UA', 'LogLevel', 'Test url', 'Port', 'Hosts']) {
    await row(name).click();
    await userEvent.keyboard('{Escape}');
    await expect.element(row(name)).toHaveFocus();
  }
  expect(store.get(configProvider)).toBe(before);
});
