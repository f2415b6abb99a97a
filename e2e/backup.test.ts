/** Backs up one device and restores the backup on an empty one. */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import type { Page, Route } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { bridge, attachHost } from '../bridge/client.ts';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../testing/servers.ts';
import { appPath } from '../src/common/app-path.ts';
import { restoreAll, setProfileCustomData } from '../src/database/bulk-writes.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { proxyGroupsDao } from '../src/database/proxy-groups-dao.ts';
import { rulesDao } from '../src/database/rules-dao.ts';
import { scriptsDao } from '../src/database/scripts-dao.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { ProfileRuleLink, Script } from '../src/models/overwrite.ts';
import { ProxyGroup } from '../src/models/proxy-group.ts';
import { Profile } from '../src/models/profile.ts';
import { fromRuleText } from '../src/models/rule-line.ts';
import { AppSettingProps, Config, DAVProps, VpnProps } from '../src/models/settings.ts';
import { MigrationData } from '../src/models/task-data.ts';
import { preferences } from '../src/native/preferences.ts';
import { DavServer } from '../testing/dav-server.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { socketFrom, startHost, type TestHost } from '../testing/start-host.ts';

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
  // `splice(0)` empties the list as it reads it, so the next test starts without hosts and none is
  // stopped twice.
  await Promise.all(hosts.splice(0).map((host) => host.stop()));
});
afterAll(async () => {
  await closeBrowser();
  for (const server of [site, north, dav]) server?.stop();
});

/** Runs `work` with the bridge connected to this host, as its page would be. */
async function onHost<T>(host: TestHost, work: () => Promise<T>): Promise<T> {
  // The imported `bridge` is shared, so calls of this function must follow one another and not
  // overlap.
  const disconnect = attachHost(host, socketFrom(host.address));
  return work().finally(disconnect);
}

/**
 * These ids are far above 2^53. Converted to plain numbers, all three would round to
 * 300000000000000000, so an id that loses its precision on the way through the backup shows up as
 * a difference.
 */
const [home, work, script] = [300000000000000001n, 300000000000000002n, 300000000000000003n];
/**
 * 86,400 seconds times 1,000,000: one day in microseconds, the unit that `lastUpdateTime` below
 * uses too.
 */
const day = 86_400e6;

/** The selected profile's traffic goes through a proxy that only its custom groups and rules refer to. */
async function storeSampleData(): Promise<void> {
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
  // `MATCH` sends what reaches this rule to the group Mine, whose only member is North. The
  // profile file below defines North but no groups or rules, so traffic reaches the SOCKS5 server
  // only if this custom data is restored too.
  await setProfileCustomData(home, groups, [fromRuleText('MATCH,Mine')]);
  const proxy = `{ name: North, type: socks5, server: 127.0.0.1, port: ${north!.port} }`;
  await bridge.call('file.write', appPath.profile(home), `proxies: [${proxy}]`);
  await bridge.call('file.write', appPath.profile(work), 'proxies: []');
  await bridge.call('file.write', appPath.script(script), 'const main = (config) => config;');
  // `port` travels in the backup as `mixedPort`, and the test later sends its request there. The
  // WebDAV password is stored as well, so that its absence from the archive means something.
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

const readStoredData = async () => ({
  profiles: await profilesDao.all(),
  scripts: await scriptsDao.all(),
  rules: await rulesDao.allRules(),
  // Order keys are regenerated on restore, so compare only the sequence.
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
  // `isVisible` does not wait, so one of the two buttons has to be there before it is asked. The
  // outer `first()` is for the case that both are, as Playwright refuses to wait on a locator with
  // two matches.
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

interface Destination {
  /** The row that makes the backup. */
  row: string;
  archive: (from: TestHost) => Promise<Archive>;
  restoreFrom: (page: Page, archive: Archive) => Promise<void>;
}
/**
 * The field names are those of Playwright's file payload, so `setFiles` can take a spread archive
 * plus a MIME type.
 */
interface Archive {
  name: string;
  buffer: Buffer;
}

const destinations: Record<string, Destination> = {
  'in a file': {
    row: 'Backup local data to local',
    async archive({ folder }) {
      const [name = ''] = await readdir(join(folder, 'downloads'));
      expect(name).toMatch(/^Lumvane_backup_\d{4}-\d\d-\d\d\.zip$/);
      return { name, buffer: await readFile(join(folder, 'downloads', name)) };
    },
    async restoreFrom(page, archive) {
      // Awaited only after the click that opens the chooser. Waiting here would block until the
      // timeout, and listening after the click could miss the event.
      const chosen = page.waitForEvent('filechooser');
      await restore(page, 'Restore data via file');
      await (await chosen).setFiles({ ...archive, mimeType: 'application/zip' });
      // The server is known now, but its password is not.
      await page.getByRole('img', { name: 'Disconnected', includeHidden: true }).waitFor();
    },
  },
  'on a WebDAV server with digest authentication': {
    row: 'Backup local data to WebDAV',
    // Read directly from the test server for the checks on its contents. The restore below does
    // not use it, as the app downloads the file itself.
    archive: async () => ({ name: 'backup.zip', buffer: dav.files.get('/dav/Lumvane/backup.zip')! }),
    async restoreFrom(page) {
      // The empty device knows no server yet, so it has to be bound to one before the restore.
      await button(page, 'Bind').click();
      await page.getByRole('textbox', { name: 'Address' }).fill(uri);
      await page.getByRole('textbox', { name: 'Account' }).fill(account.user);
      await page.getByRole('textbox', { name: 'Password' }).fill(account.password);
      await button(page, 'Save').click();
      // `exact` matters: by default Playwright ignores case and accepts part of a name, so
      // 'Connected' would also match the 'Disconnected' icon.
      await page.getByRole('img', { name: 'Connected', exact: true }).waitFor();
      await restore(page, 'Restore data via WebDAV');
    },
  },
};

test.each(Object.entries(destinations))(
  'a backup %s restores everything on an empty device, which can connect immediately',
  async (_name, destination) => {
    const [old, fresh] = [await newHost(), await newHost()];
    await onHost(old, storeSampleData);
    const oldPage = await openTool(old, 'Backup and Restore');
    await button(oldPage, destination.row).click();
    await oldPage.getByText('Backup success').waitFor();
    await oldPage.close();
    const archive = await destination.archive(old);
    // `true` decodes as Latin-1, one character per byte. Binary files then decode without errors,
    // and ASCII text inside them can still be found.
    const contents = Object.values(unzipSync(archive.buffer)).map((file) => strFromU8(file, true));
    // Finding the server's address shows that the settings are in the archive and can be searched
    // as text. Without that, the password check below would pass on an unreadable file too.
    expect(contents.join()).toContain(uri);
    expect(contents.filter((text) => text.includes(account.password))).toEqual([]);

    const page = await openTool(fresh, 'Backup and Restore');
    await destination.restoreFrom(page, archive);
    await page.getByText('Restore success').waitFor();
    await button(page, 'Confirm').click();
    await page.goBack();
    await page.getByRole('navigation').getByRole('button', { name: 'Dashboard' }).click();
    // The old host still runs with the same proxy port in its settings, but its connection was
    // never started, so the port is free here.
    await button(page, 'Start').click();
    // The `.test` domain is reserved and resolves nowhere, so the answer can only come by way of
    // the proxy North, which gets the host name unresolved.
    const visit = () => fetchBy('http', port, `http://restored.test:${site!.port}/`);
    await vi.waitFor(async () => expect(await visit()).toBe('200 hello'));
    expect(north!.hosts).toContain('restored.test');
    await page.close();
    expect(await onHost(fresh, readStoredData)).toEqual(await onHost(old, readStoredData));
  },
);

test('a backup interrupted by a host restart shows an error', async () => {
  const first = await newHost();
  const page = await openTool(first, 'Backup and Restore');
  // The worker has the first host's token, but starts only after that host is gone.
  const restartHost = async (route: Route) => {
    await first.kill();
    // Same folder and port, so the open page finds the new host at the address it knows. Taking
    // the old entry's place in `hosts` lets `afterEach` stop the new process instead of the killed
    // one.
    hosts[hosts.indexOf(first)] = await startHost({ folder: first.folder, port: first.port });
    await route.continue();
  };
  // Once: the worker then loads a second file, whose name begins in the same way.
  await page.context().route('**/worker-*.js', restartHost, { times: 1 });
  await button(page, 'Backup local data to local').click();
  await page.getByRole('dialog').getByText('The connection to the host was lost').waitFor();
  await page.close();
});
