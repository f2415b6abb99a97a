/** A backup of one phone, restored on an empty one; and every settings page, read by a machine. */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { bridge, useHost } from '../bridge/client.ts';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../host/core/test-core.ts';
import { appPath } from '../src/common/app-path.ts';
import { restoreAll, setProfileCustomData } from '../src/database/bulk-writes.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { proxyGroupsDao } from '../src/database/proxy-groups-dao.ts';
import { rulesDao } from '../src/database/rules-dao.ts';
import { scriptsDao } from '../src/database/scripts-dao.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { ProfileRuleLink, Script } from '../src/models/overwrite.ts';
import { ProxyGroup } from '../src/models/profile-config.ts';
import { Profile } from '../src/models/profile.ts';
import { fromRuleText } from '../src/models/rule-line.ts';
import { AppSettingProps, Config, DAVProps, VpnProps } from '../src/models/settings.ts';
import { MigrationData } from '../src/models/task-data.ts';
import { preferences } from '../src/native/preferences.ts';
import { DavServer } from './dav-server.ts';
import { closeBrowser, openPage } from './open-page.ts';
import { seriousFaults } from './serious-faults.ts';
import { socketFrom, startHost, type TestHost } from './start-host.ts';

const account = { user: 'ann', password: 'lamp and key' };
const dav = new DavServer(account);
let uri: string;
let port: number;
let [site, north]: TestServer[] = [];

const hosts: TestHost[] = [];
async function newHost(): Promise<TestHost> {
  const host = await startHost();
  hosts.push(host);
  return host;
}

beforeAll(async () => {
  uri = await dav.start();
  port = await freePort();
  site = await startSite((_request, response) => response.end('hello'));
  north = await startSocks5();
});
afterEach(async () => {
  await Promise.all(hosts.splice(0).map((host) => host.stop()));
});
afterAll(async () => {
  await closeBrowser();
  for (const server of [site, north, dav]) server?.stop();
});

/** Works on a phone's data as its page would. */
async function onPhone<T>(host: TestHost, work: () => Promise<T>): Promise<T> {
  const disconnect = useHost(host, socketFrom(host.address));
  return work().finally(disconnect);
}

const [home, work, script] = [300000000000000001n, 300000000000000002n, 300000000000000003n];
const day = 86_400e6;

/** Traffic of the chosen profile goes through a proxy that only its own groups and rules name. */
async function fillPhone(): Promise<void> {
  const data = MigrationData({
    profiles: [
      Profile({ id: home, label: 'Home', autoUpdateDuration: day, overwriteType: 'custom' }),
      Profile({
        id: work,
        label: 'Work',
        autoUpdateDuration: day,
        overwriteType: 'script',
        scriptId: script,
      }),
    ],
    scripts: [Script({ id: script, label: 'Mine', lastUpdateTime: { us: 1_700_000_000e6, utc: false } })],
    rules: [fromRuleText('DOMAIN,ads.example,REJECT', 11n)],
    links: [ProfileRuleLink({ ruleId: 11n })],
  });
  await restoreAll(data, { isOverride: true });
  const groups = [ProxyGroup({ name: 'Mine', type: 'Selector', proxies: ['North'] })];
  await setProfileCustomData(home, groups, [fromRuleText('MATCH,Mine')]);
  const proxy = `{ name: North, type: socks5, server: 127.0.0.1, port: ${north!.port} }`;
  await bridge.call('file.write', appPath.profile(home), `proxies: [${proxy}]`);
  await bridge.call('file.write', appPath.profile(work), 'proxies: []');
  await bridge.call('file.write', appPath.script(script), 'const main = (config) => config;');
  await preferences.saveConfig(
    Config({
      currentProfileId: home,
      appSettingProps: AppSettingProps({ disclaimerAccepted: true, openLogs: true }),
      vpnProps: VpnProps({ ipv6: true }),
      patchBraskConfig: PatchBraskConfig({ mixedPort: port }),
      davProps: DAVProps({ uri, ...account }),
    }),
  );
}

const readPhone = async () => ({
  profiles: await profilesDao.all(),
  scripts: await scriptsDao.all(),
  rules: await rulesDao.allRules(),
  // In their order, whose keys are made anew.
  links: (await rulesDao.allLinks()).map((link) => ({ ...link, order: null })),
  groups: await proxyGroupsDao.all(),
  files: await Promise.all(
    [appPath.profile(home), appPath.profile(work), appPath.script(script)].map((path) =>
      bridge.call('file.readText', path),
    ),
  ),
  settings: await preferences.getConfigMap(),
});

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

async function openTool(host: TestHost, name: string): Promise<Page> {
  const page = await openPage(host.address);
  const agree = button(page, 'Agree');
  await agree.or(button(page, 'Start').first()).first().waitFor();
  if (await agree.isVisible()) await agree.click();
  await page.getByRole('navigation').getByRole('button', { name: 'Tools' }).click();
  await button(page, name).click();
  return page;
}

async function restore(page: Page, row: string): Promise<void> {
  await button(page, row).click();
  await button(page, 'Restore all data').click();
}

const roads: Record<
  string,
  { back: (page: Page) => Promise<void>; forth: (page: Page, from: TestHost) => Promise<void> }
> = {
  'in a file': {
    back: (page) => button(page, 'Backup local data to local').click(),
    async forth(page, { folder }) {
      const [name = ''] = await readdir(join(folder, 'downloads'));
      expect(name).toMatch(/^Lumvane_backup_\d{4}-\d\d-\d\d\.zip$/);
      const archive = join(folder, 'downloads', name);
      const contents = Object.values(unzipSync(await readFile(archive))).map((file) => strFromU8(file, true));
      expect(contents.filter((text) => text.includes(account.password))).toEqual([]);
      const chosen = page.waitForEvent('filechooser');
      await restore(page, 'Restore data via file');
      await (await chosen).setFiles(archive);
    },
  },
  'on a WebDAV server': {
    back: (page) => button(page, 'Backup local data to WebDAV').click(),
    async forth(page) {
      await button(page, 'Bind').click();
      await page.getByRole('textbox', { name: 'Address' }).fill(uri);
      await page.getByRole('textbox', { name: 'Account' }).fill(account.user);
      await page.getByRole('textbox', { name: 'Password' }).fill(account.password);
      await button(page, 'Save').click();
      await page.getByRole('img', { name: 'Connected' }).waitFor();
      await restore(page, 'Restore data via WebDAV');
    },
  },
};

test.each(Object.entries(roads))(
  'a backup %s brings everything to an empty phone, which connects at once',
  async (_name, { back, forth }) => {
    const [old, fresh] = [await newHost(), await newHost()];
    await onPhone(old, fillPhone);
    const oldPage = await openTool(old, 'Backup and Restore');
    await back(oldPage);
    await oldPage.getByText('Backup success').waitFor();
    await oldPage.close();

    const page = await openTool(fresh, 'Backup and Restore');
    await forth(page, old);
    await page.getByText('Restore success').waitFor();
    await button(page, 'Confirm').click();
    await page.goBack();
    await page.getByRole('navigation').getByRole('button', { name: 'Dashboard' }).click();
    await button(page, 'Start').click();
    const visit = () => fetchBy('http', port, `http://restored.test:${site!.port}/`);
    await vi.waitFor(async () => expect(await visit()).toBe('200 hello'), 10_000);
    expect(north!.asked).toContain('restored.test');
    await page.close();
    expect(await onPhone(fresh, readPhone)).toEqual(await onPhone(old, readPhone));
  },
  60_000,
);

/** Rows of the tools page, with the rows of the pages that they open. */
const pages: [row: RegExp, rows: RegExp[]][] = [
  [/^Resources/, []],
  [/^Theme/, []],
  [/^Backup/, []],
  [/^AccessControl/, []],
  [/^Basic configuration/, [/^Port/, /^Hosts/]],
  [/^Advanced/, [/^Network/, /^On Demand/, /^DNS/, /^Added rules/, /^Script/]],
  [/^Application/, []],
  [/^Developer/, []],
  [/^About/, []],
];

test.each([false, true])(
  'the settings pages can be used by everybody (dark: %s)',
  async (isDark) => {
    const host = await newHost();
    const setting = AppSettingProps({ disclaimerAccepted: true, developerMode: true });
    await onPhone(host, () => preferences.saveConfig(Config({ appSettingProps: setting })));
    const page = await openPage(host.address, { isDark });
    await page.getByRole('navigation').getByRole('button', { name: 'Tools' }).click();
    const faults: Record<string, string[]> = {};
    const look = async (name: string) => {
      const found = await seriousFaults(page);
      if (found.length > 0) faults[name] = found;
    };
    await look('Tools');
    for (const [row, rows] of pages) {
      await button(page, row).first().click();
      await look(String(row));
      for (const inner of rows) {
        await button(page, inner).last().click();
        await look(`${row} ${inner}`);
        await page.keyboard.press('Escape');
      }
      await page.keyboard.press('Escape');
    }
    expect(faults).toEqual({});
  },
  60_000,
);
