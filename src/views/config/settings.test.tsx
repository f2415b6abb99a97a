/** Follows every setting from its row to the disk, and on to the core and the VPN service. */
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { bridge } from '../../../bridge/client.ts';
import { storeWithCore } from '../../../testing/app-core.ts';
import { equal } from '../../../values/equal.ts';
import { jsonOf } from '../../../values/record.ts';
import { readYaml } from '../../../values/yaml.ts';
import { buildFinalConfig } from '../../actions/connect/gather-config.ts';
import { storeActionProvider } from '../../actions/store-action.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { Dns, PatchBraskConfig } from '../../models/core-settings.ts';
import { Profile } from '../../models/profile.ts';
import { Config, DAVProps, NetworkProps } from '../../models/settings.ts';
import { withDavPassword } from '../../native/dav-password.ts';
import { preferences } from '../../native/preferences.ts';
import { profilesProvider } from '../../providers/database/profiles.ts';
import { applyConfig, configProvider } from '../../providers/settings.ts';
import { sharedStateProvider, updateParamsProvider } from '../../providers/setup-input.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { AccessView } from '../tools/AccessView.tsx';
import { ApplicationSettingView } from '../tools/ApplicationSettingView.tsx';
import { BackupAndRestore } from '../tools/BackupAndRestore.tsx';
import { DeveloperView } from '../tools/DeveloperView.tsx';
import { ThemeView } from '../tools/ThemeView.tsx';
import { ToolsView } from '../tools/ToolsView.tsx';
import { AdvancedConfigView } from './AdvancedConfigView.tsx';
import { ConfigView } from './ConfigView.tsx';
import { DnsListView } from './DnsListView.tsx';
import { NetworkListView } from './NetworkListView.tsx';
import { OnDemandView } from './OnDemandView.tsx';
import { ResourcesView } from './ResourcesView.tsx';

hostForEachTest();

/**
 * Where a page and a dialog over it both have a matching button, the last one in document order is
 * taken.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
/**
 * The name is matched as a pattern at the start, because a row's accessible name goes on with its
 * current value, as in 'Listen :53'. A caller can pass alternatives: '(Content|Vibrant)' finds the
 * row both before and after the choice changes its text.
 */
const row = (name: string, role = 'button') => page.getByRole(role, { name: new RegExp(`^${name}`) }).last();
const fill = (name: string, text: string) => page.getByRole('textbox', { name, exact: true }).fill(text);

/** A user action: a tap, and optionally further input in the dialog or page that it opens. */
interface Change {
  /**
   * A locator, not an element, so it can be clicked again and checked for focus after the row has
   * been rendered anew.
   */
  tapped: ReturnType<typeof row>;
  complete?: () => Promise<void>;
}

/**
 * A switch changes its setting with the tap alone, so there is no `complete`; the page test relies
 * on that to tell switches from rows that open something.
 */
const flip = (name: string): Change => ({ tapped: row(name, 'switch') });
const tap = (name: string): Change => ({ tapped: button(name) });
const pick = (name: string, option: string): Change => ({
  tapped: row(name),
  // Choosing the option also closes the dialog, so no Submit follows.
  complete: () => page.getByRole('radio', { name: option, exact: true }).click(),
});
/**
 * `field` is needed where the text box is not named like its row: `type('Port', '2001', 'Mixed
 * Port')` taps the row 'Port' and fills the box 'Mixed Port'.
 */
const type = (name: string, text: string, field = name): Change => ({
  tapped: row(name),
  async complete() {
    await fill(field, text);
    await button('Submit').click();
  },
});
/**
 * Adds one entry to a list or a map setting, which is edited on a page of its own; hence the final
 * Back, which returns to the row so that it can be tapped again.
 */
const add = (name: string, value: string, key?: string): Change => ({
  tapped: row(name),
  async complete() {
    await button('Add').click();
    // Maps ask for a key as well. `add('Nameserver policy', 'a', 'b')` stores the value 'a' under
    // the key 'b'.
    if (key) await fill('Key', key);
    await fill('Value', value);
    await button('Confirm').click();
    await button('Back').click();
  },
});
/**
 * These ports share the dialog of the mixed port but stay hidden until More is pressed.
 */
const extraPort = (field: string, port: number): Change => ({
  tapped: row('Port'),
  async complete() {
    await button('More').click();
    // Borrows just the second half of `type`: the dialog is already open, so its `tapped` is left
    // unused and the named box is filled and submitted.
    await type('Port', String(port), field).complete?.();
  },
});
/**
 * Address, account and password are edited in one dialog. Each row fills a single box and saves,
 * which also shows that the untouched boxes keep their values.
 */
const bind = (field: string, text: string): Change => ({
  tapped: button('Edit'),
  async complete() {
    await fill(field, text);
    await button('Save').click();
  },
});
/**
 * Turns an access control option on or off, or picks a mode or sort order. Changes on this page
 * reach the settings through Save, which therefore ends both branches.
 */
const accessOption = (option: string): Change => ({
  tapped: button('Show menu'),
  async complete() {
    // 'Turn On' is an entry of the menu itself. The other options are in the card behind the entry
    // 'Settings', which has to be closed before Save can be pressed.
    const isCard = option !== 'Turn On';
    await row(isCard ? 'Settings' : option, 'menuitem').click();
    if (isCard) await button(option).click();
    if (isCard) await button('Close').click();
    await button('Save').click();
  },
});
/**
 * The tick alone is still a draft; Save stores it. The list it ends up in depends on the current
 * mode, so 'Mail' lands in `rejectList` and, after the mode row has run, 'Camera' lands in
 * `acceptList`.
 */
const accessPick = (app: string): Change => ({
  tapped: row(app, 'checkbox'),
  complete: () => button('Save').click(),
});

/**
 * Where a setting must end up: a path in the result of `outputsOf`, and the value if it differs from the stored one.
 */
type Arrival = [path: string, value?: unknown];
/**
 * An omitted value stays undefined and is later replaced by the stored one. Dots in the key
 * descend into nested objects, so 'dns.enable' is looked up as `config.dns.enable`.
 */
const inConfig = (key: string, value?: unknown): Arrival[] => [[`config.${key}`, value]];
/**
 * For settings that must be in the final config and also in the parameters that update a running
 * core, under the same key and with the same value.
 */
const atOnce = (key: string, value?: unknown): Arrival[] => [
  ...inConfig(key, value),
  [`update.${key}`, value],
];
/**
 * Has no value parameter, so the shared state must hold exactly what is stored.
 */
const onPhone = (key: string): Arrival[] => [[`phone.${key}`]];

/** The user action, the one setting it changes, the new value, and where that must end up. */
type Row = [change: Change, path: string, value: unknown, arrivals?: Arrival[]];

const app = 'appSettingProps';
const patch = 'patchBraskConfig';
const dns = `${patch}.dns`;
const filter = `${dns}.fallbackFilter`;
/**
 * Also used by the page test to recognise the rows for which it skips the dismissal check.
 */
const access = 'vpnProps.accessControlProps';
/**
 * The list may hold default entries besides the new one, so the check asks just for 'a' to be
 * among them.
 */
const withA = expect.arrayContaining(['a']) as unknown;
/**
 * Gives the backup page an account to edit. The coverage test needs it as well, so that `davProps`
 * is a group whose fields are listed one by one.
 */
const server = DAVProps({ uri: 'http://127.0.0.1:1/', user: 'ann', password: 'old' });

/**
 * Serves as the callback of `map`, which supplies the index as `place`. The four Edit buttons
 * share one name and are told apart by position: 'asn' is the fourth key, so it gets `nth(3)`.
 */
const geoRow = (key: string, place: number): Row => {
  const url = `https://a.example/${key}`;
  const change = {
    ...type('Edit', url, 'URL'),
    tapped: page.getByRole('button', { name: 'Edit' }).nth(place),
  };
  return [change, `${patch}.geoXUrl.${key}`, url, inConfig(`geox-url.${key}`)];
};
/**
 * The setting has the same name in the store and in the VPN options, so one `name` builds both
 * paths.
 */
const accessRow = (change: Change, name: string, value: unknown): Row => [
  change,
  `${access}.${name}`,
  value,
  onPhone(`vpnOptions.accessControlProps.${name}`),
];

/**
 * One view and the rows to try on it. The rows run from top to bottom on a single store, so each
 * starts from what the earlier ones left behind; moving a row can change its result.
 */
interface Page {
  view: ReactNode;
  /**
   * Settings in force before the first row. The network page starts with 'bypassPrivate', so that
   * picking 'Use config' is a real change.
   */
  before?: Partial<Config>;
  rows: Row[];
}

// One line for each setting.
// prettier-ignore
const pages: Record<string, Page> = {
  basic: { view: <ConfigView />, rows: [
    [pick('LogLevel', 'debug'), `${patch}.logLevel`, 'debug', atOnce('log-level')],
    [pick('UA', 'brask-pocket/0.19.23'), `${patch}.globalUa`, 'brask-pocket/0.19.23', inConfig('global-ua')],
    [type('Test url', 'ftp://a.example'), `${app}.testUrl`, 'ftp://a.example', onPhone('setupParams.test-url')],
    [type('Port', '2001', 'Mixed Port'), `${patch}.mixedPort`, 2001, [...atOnce('mixed-port'), ...onPhone('vpnOptions.port')]],
    [extraPort('Port', 2002), `${patch}.port`, 2002, inConfig('port')],
    [extraPort('Socks Port', 2003), `${patch}.socksPort`, 2003, inConfig('socks-port')],
    [extraPort('Redir Port', 2004), `${patch}.redirPort`, 2004, inConfig('redir-port')],
    [extraPort('Tproxy Port', 2005), `${patch}.tproxyPort`, 2005, inConfig('tproxy-port')],
    [add('Hosts', '::1, ::2', 'nas'), `${patch}.hosts`, new Map([['nas', '::1, ::2']]), inConfig('hosts.nas', ['::1', '::2'])],
    [flip('IPv6'), `${patch}.ipv6`, true, atOnce('ipv6')],
    [flip('AllowLan'), `${patch}.allowLan`, true, atOnce('allow-lan')],
    [flip('Unified delay'), `${patch}.unifiedDelay`, false, atOnce('unified-delay')],
    [flip('Append System DNS'), 'networkProps.appendSystemDns', true, inConfig('dns.nameserver', ['own', 'system://'])],
    [flip('Find process'), `${patch}.findProcessMode`, 'off', atOnce('find-process-mode')],
    [flip('TCP concurrent'), `${patch}.tcpConcurrent`, false, atOnce('tcp-concurrent')],
    [flip('Geo Low Memory Mode'), `${patch}.geodataLoader`, 'standard', inConfig('geodata-loader')],
    [flip('ExternalController'), `${patch}.externalController`, 'open', atOnce('external-controller', '127.0.0.1:9090')],
  ] },
  network: { view: <NetworkListView />, before: { networkProps: NetworkProps({ routeMode: 'bypassPrivate' }) }, rows: [
    [flip('VPN'), 'vpnProps.enable', false, onPhone('vpnOptions.enable')],
    [flip('System proxy'), 'vpnProps.systemProxy', false, onPhone('vpnOptions.systemProxy')],
    [add('Bypass domain', 'a'), 'networkProps.bypassDomain', withA, onPhone('vpnOptions.bypassDomain')],
    [flip('Allow applications'), 'vpnProps.allowBypass', false, onPhone('vpnOptions.allowBypass')],
    [flip('IPv6'), 'vpnProps.ipv6', true, onPhone('vpnOptions.ipv6')],
    [flip('DNS hijacking'), 'vpnProps.dnsHijacking', true, onPhone('vpnOptions.dnsHijacking')],
    [pick('Stack mode', 'gvisor'), `${patch}.tun.stack`, 'gvisor', [...atOnce('tun.stack'), ...onPhone('vpnOptions.stack')]],
    // Reveals the next row, whose addresses apply only in this mode.
    [pick('Route mode', 'Use config'), 'networkProps.routeMode', 'config'],
    [add('Route address', '192.0.2.0/24'), `${patch}.tun.routeAddress`, ['192.0.2.0/24'], atOnce('tun.route-address')],
  ] },
  DNS: { view: <DnsListView />, rows: [
    // Required for the following rows to take effect, because the profile has its own DNS settings.
    [flip('Override Dns'), 'overrideDns', true],
    [flip('Status'), `${dns}.enable`, false, inConfig('dns.enable')],
    [type('Listen', ' '), `${dns}.listen`, ' ', inConfig('dns.listen')],
    [flip('Use hosts'), `${dns}.useHosts`, false, inConfig('dns.use-hosts')],
    [flip('Use system hosts'), `${dns}.useSystemHosts`, false, inConfig('dns.use-system-hosts')],
    [flip('IPv6'), `${dns}.ipv6`, true, inConfig('dns.ipv6')],
    [flip('Respect rules'), `${dns}.respectRules`, true, inConfig('dns.respect-rules')],
    [flip('PreferH3'), `${dns}.preferH3`, true, inConfig('dns.prefer-h3')],
    [pick('DNS mode', 'redirHost'), `${dns}.enhancedMode`, 'redirHost', inConfig('dns.enhanced-mode', 'redir-host')],
    [type('Fakeip range', '198.18.0.1/15'), `${dns}.fakeIpRange`, '198.18.0.1/15', inConfig('dns.fake-ip-range')],
    [add('Fakeip filter', 'a'), `${dns}.fakeIpFilter`, [...Dns().fakeIpFilter, 'a'], inConfig('dns.fake-ip-filter')],
    [add('Default nameserver', 'a'), `${dns}.defaultNameserver`, withA, inConfig('dns.default-nameserver')],
    [add('Nameserver policy', 'a', 'b'), `${dns}.nameserverPolicy`, expect.any(Map), inConfig('dns.nameserver-policy.b', 'a')],
    [add('Nameserver For', 'a'), `${dns}.nameserver`, withA, inConfig('dns.nameserver')],
    [add('Fallback', 'a'), `${dns}.fallback`, withA, inConfig('dns.fallback')],
    [add('Proxy nameserver', 'a'), `${dns}.proxyServerNameserver`, withA, inConfig('dns.proxy-server-nameserver')],
    [flip('Geoip'), `${filter}.geoip`, false, inConfig('dns.fallback-filter.geoip')],
    [type('Geoip code', 'JP'), `${filter}.geoipCode`, 'JP', inConfig('dns.fallback-filter.geoip-code')],
    [add('Geosite', 'a'), `${filter}.geosite`, ['a'], inConfig('dns.fallback-filter.geosite')],
    [add('Ipcidr', 'a'), `${filter}.ipcidr`, withA, inConfig('dns.fallback-filter.ipcidr')],
    [add('Domain', 'a'), `${filter}.domain`, withA, inConfig('dns.fallback-filter.domain')],
  ] },
  resources: { view: <ResourcesView />, rows: ['geoip', 'geosite', 'mmdb', 'asn'].map(geoRow) },
  'on demand': { view: <OnDemandView />, rows: [[type('Add', 'Cafe', 'SSID'), 'excludeSSIDs', ['Cafe']]] },
  'access control': { view: <AccessView />, rows: [
    accessRow(accessOption('Turn On'), 'enable', true),
    accessRow(accessPick('Mail'), 'rejectList', ['org.example.mail']),
    accessRow(accessOption('Whitelist mode'), 'mode', 'acceptSelected'),
    accessRow(accessOption('Time'), 'sort', 'time'),
    accessRow(accessOption('System APP'), 'isFilterSystemApp', false),
    accessRow(accessOption('No network APP'), 'isFilterNonInternetApp', false),
    accessRow(accessPick('Camera'), 'acceptList', ['org.example.camera']),
  ] },
  application: { view: <ApplicationSettingView />, rows: [
    [flip('Minimize on exit'), `${app}.minimizeOnExit`, false],
    [flip('AutoRun'), `${app}.autoRun`, true],
    [flip('Hidden from recent tasks'), `${app}.hidden`, true],
    [flip('Tab animation'), `${app}.isAnimateToPage`, false],
    [flip('Logcat'), `${app}.openLogs`, true],
    [flip('Auto close connections'), `${app}.closeConnections`, false],
    [flip('Only statistics proxy'), `${app}.onlyStatisticsProxy`, true, onPhone('onlyStatisticsProxy')],
    [flip('Crash Analysis'), `${app}.crashlytics`, true, onPhone('crashlytics')],
    [flip('Auto check updates'), `${app}.autoCheckUpdate`, false],
  ] },
  theme: { view: <ThemeView />, rows: [
    [tap('Dark'), 'themeProps.themeMode', 'dark'],
    [tap('#795548'), 'themeProps.primaryColor', 0xff795548],
    [{ ...tap('Add'), complete: () => button('Confirm').click() }, 'themeProps.primaryColors', expect.arrayContaining([0])],
    [pick('(Content|Vibrant)', 'Vibrant'), 'themeProps.schemeVariant', 'vibrant'],
    [flip('Pure black mode'), 'themeProps.pureBlack', true],
    [flip('Text Scaling'), 'themeProps.textScale.enable', true],
    [{ tapped: row('Text Scaling', 'slider') }, 'themeProps.textScale.scale', expect.closeTo(1.1, 1)],
  ] },
  backup: { view: <BackupAndRestore />, before: { davProps: server }, rows: [
    [type('File', 'phone2.zip'), 'davProps.fileName', 'phone2.zip'],
    [bind('Address', 'http://127.0.0.1:2/'), 'davProps.uri', 'http://127.0.0.1:2/'],
    [bind('Account', 'bea'), 'davProps.user', 'bea'],
    [bind('Password', 'new'), 'davProps.password', 'new'],
    [pick('Restore strategy', 'Override'), `${app}.restoreStrategy`, 'override'],
  ] },
  developer: { view: <DeveloperView />, rows: [[flip('Developer mode'), `${app}.developerMode`, true]] },
  tools: { view: <ToolsView />, rows: [[pick('Language', 'Japanese'), `${app}.locale`, 'ja']] },
};

/** Set on other screens, by the app itself, or only by the desktop app whose backups are read too. */
const withoutRow = new RegExp(
  `^(${[
    'currentProfileId|hotKeyActions|proxiesStyleProps\\..*|windowProps\\..*',
    'networkProps.(systemProxy|autoSetSystemDns)',
    `${app}.(dashboardWidgets|showLabel|disclaimerAccepted|crashlyticsTip|autoLaunch|silentLaunch|showTrayTitle)`,
    `${patch}.(mode|keepAliveInterval|tun.(enable|device|autoRoute|dnsHijack))`,
  ].join('|')})$`,
);

/** Flattens the settings into a map from path to value. */
function flat(config: object, before = ''): Map<string, unknown> {
  // The prefix grows with each level, so the field `stack` inside `tun` inside `patchBraskConfig`
  // gets the path 'patchBraskConfig.tun.stack'.
  return new Map(
    Object.entries(config).flatMap(([name, value]: [string, unknown]) => {
      // The tag marks a model object and is not a setting itself.
      if (name === '$kind') return [];
      // Only tagged objects are opened up. Arrays, maps and null have no tag and stay whole, so
      // adding one host counts as one change to `hosts` and not as a new path.
      const isGroup = value instanceof Object && '$kind' in value;
      return isGroup ? [...flat(value, `${before}${name}.`)] : [[`${before}${name}`, value]];
    }),
  );
}

/**
 * Lists the path and new value of each setting that differs, comparing by content, so a rebuilt
 * but equal list does not count as a change.
 */
function changed(before: Config, after: Config) {
  const old = flat(before);
  return [...flat(after)].filter(([path, value]) => !equal(old.get(path), value));
}

/**
 * Mounts a view on a fresh store; settings left out of `config` take their defaults. They are
 * applied before the view is shown, so the first render already has them.
 */
async function open(view: ReactNode, config: Partial<Config> = {}): Promise<Store> {
  const store = newStore();
  applyConfig(store, Config(config));
  await showPage(view, { store });
  return store;
}

/** Saves the settings and reloads them as the app does at startup. */
async function restart(store: Store): Promise<Config> {
  const settings = store.get(storeActionProvider);
  // The debounced save is requested first and the immediate one is then awaited, so the read below
  // comes after the write.
  settings.savePreferencesDebounce();
  await settings.savePreferencesNow();
  // The result is built from what was read back, not from the store. It goes through
  // `withDavPassword`, so the caller's comparison takes in the DAV password too.
  return withDavPassword(Config.read(await preferences.getConfigMap()));
}

/** Returns the core's final config, its runtime update parameters, and the state shared with the VPN service. */
async function outputsOf(settings: Config) {
  // A second store, separate from the one behind the page, so the reloaded settings are the sole
  // link between the user's action and these outputs.
  const store = await storeWithCore();
  const id = 1n;
  await bridge.call('file.write', appPath.profile(id), 'dns: { enable: true, nameserver: [own] }');
  store.set(profilesProvider, [Profile({ id, autoUpdateDuration: 0 })]);
  applyConfig(store, settings);
  // All three outputs are turned into plain data, so a dotted path such as 'phone.vpnOptions.port'
  // can be looked up in them.
  return {
    config: readYaml(await buildFinalConfig(store, id)),
    update: jsonOf(store.get(updateParamsProvider)),
    phone: jsonOf(store.get(sharedStateProvider)),
  };
}

// Fails when a setting is added to the models without a row, until it gets one or is listed in
// `withoutRow`.
test('the table covers every setting', () => {
  const paths = [...flat(Config({ davProps: server })).keys()].filter((path) => !withoutRow.test(path));
  const tested = Object.values(pages).flatMap(({ rows }) => rows.map(([, path]) => path));
  // Sorting makes the order irrelevant but keeps duplicates, so a path with two rows fails as
  // well.
  expect(tested.toSorted()).toEqual(paths.toSorted());
});

test.for(Object.keys(pages))(
  '%s: each row changes only its own setting, which persists and takes effect',
  async (name) => {
    const { view, before, rows } = pages[name]!;
    // One store serves the whole page, which lets the rows build on each other.
    const store = await open(view, before);
    const settings = () => store.get(configProvider);
    for (const [{ tapped, complete }, path, value] of rows) {
      // Taken anew for each row, so the difference below shows this row's effect and not that of
      // earlier ones.
      const old = settings();
      await tapped.click();
      await complete?.();
      // The whole list of changes must equal this one pair, so a side effect on another setting
      // fails the row. The path serves as the message because the rows share a single test.
      await expect.poll(() => changed(old, settings()), { message: path }).toEqual([[path, value]]);
      // Access control has no dialog to dismiss; it asks for confirmation when the user leaves.
      if (!complete || path.startsWith(access)) continue;

      // Opens the same row again and leaves with Escape, which must change nothing and return
      // focus to the row. Rows without `complete` never get here, since a second tap on a switch
      // would flip it back.
      const afterChange = settings();
      await tapped.click();
      await userEvent.keyboard('{Escape}');
      await expect.element(tapped).toHaveFocus();
      expect(changed(afterChange, settings()), `${path}, dismissed`).toEqual([]);
    }

    const restarted = await restart(store);
    // Saving and reloading must give back the complete settings, including those that no row
    // touched.
    expect(restarted).toEqual(settings());
    const arrivals = rows.flatMap(([, , stored, all = []]) =>
      all.map(([path, as]) => [path, as ?? stored] as const),
    );
    // Pages such as the theme have nothing to deliver, so no core is started for them.
    if (arrivals.length === 0) return;
    // Computed once, after the last row, so each arrival must hold with all changes of the page in
    // force together.
    const outputs = await outputsOf(restarted);
    // Soft checks carry on after a failure, so one run names all the paths that did not arrive.
    for (const [path, value] of arrivals) expect.soft(outputs, path).toHaveProperty(path, value);
  },
);

test('the order of the nameserver policy is preserved in the final configuration', async () => {
  const nameserverPolicy = new Map(Object.entries({ wide: 'a', narrow: 'b' }));
  const patchBraskConfig = PatchBraskConfig({ dns: Dns({ nameserverPolicy }) });
  // The override is on so that the policy is taken from these settings and not from the profile.
  const store = await open(<DnsListView />, { overrideDns: true, patchBraskConfig });
  await row('Nameserver policy').click();
  await expect.element(row('narrow')).toBeVisible();
  // Focus is set without a click, because the shortcut needs a focused row and not an opened one.
  row('narrow').element().focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  await button('Back').click();
  // Focus on the outer row shows that the list page has closed before the settings are saved.
  await expect.element(row('Nameserver policy')).toHaveFocus();
  const { config } = await outputsOf(await restart(store));
  // Compared as text, since an equality check on objects ignores the order of keys. 'narrow' was
  // second and moved up once, so it must come first.
  expect(JSON.stringify(config)).toContain('{"narrow":"b","wide":"a"}');
});

test('"Default" clears the chosen user agent', async () => {
  const store = await open(<ConfigView />, { patchBraskConfig: PatchBraskConfig({ globalUa: 'other' }) });
  await row('UA').click();
  await page.getByRole('radio', { name: 'Default' }).click();
  // Comparing with a complete default config shows that the label 'Default' is not itself stored
  // and that nothing else changed.
  await expect.poll(() => store.get(configProvider)).toEqual(Config());
});

test('a confirmed reset restores only the DNS settings', async () => {
  const others = { overrideDns: true, patchBraskConfig: PatchBraskConfig({ mixedPort: 2001 }) };
  // `others` doubles as the expected result; the starting state differs from it just in the DNS
  // listen address.
  const patchBraskConfig = { ...others.patchBraskConfig, dns: Dns({ listen: ':53' }) };
  const store = await open(<AdvancedConfigView />, { ...others, patchBraskConfig });
  await row('DNS').click();
  await button('Reset').click();
  await button('Cancel').click();
  // Cancelling must leave ':53' in place, which also proves that the changed value was shown
  // before the confirmed reset.
  await expect.element(button('Listen :53')).toBeVisible();
  await button('Reset').click();
  await button('Confirm').click();
  await expect.element(button(`Listen ${Dns().listen}`)).toBeVisible();
  // The override switch and the port 2001 are not part of the DNS settings, so both must survive
  // the reset.
  expect(store.get(configProvider)).toEqual(Config(others));
});
