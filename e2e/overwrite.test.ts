/** Overrides a profile with rules, groups and scripts, then reverts. Each test continues from the last. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridge, attachHost } from '../bridge/client.ts';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../testing/servers.ts';
import { appPath } from '../src/common/app-path.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { newProfile } from '../src/models/profile.ts';
import { AppSettingProps, Config } from '../src/models/settings.ts';
import { preferences } from '../src/native/preferences.ts';
import { closeBrowser, interactive, openPage } from '../testing/open-page.ts';
import { axeViolations } from './axe-violations.ts';
import { socketFrom, startHost, type TestHost } from '../testing/start-host.ts';

/**
 * The tests share one host, page and proxy port. The last test replaces `host` and `page`, so
 * helpers read these variables when called and `afterAll` stops the newest host.
 */
let host: TestHost;
let page: Page;
let port: number;
/**
 * Destructuring an empty array leaves all three undefined until `beforeAll` has run, hence the `!`
 * and `?.` further down.
 */
let [site, north, south]: TestServer[] = [];

beforeAll(async () => {
  [port, site, north, south, host] = await Promise.all([
    freePort(),
    startSite((_request, response) => response.end('hello')),
    startSocks5(),
    startSocks5(),
    startHost(),
  ]);
  // The test process writes through the same bridge as the app, so the profile and settings are
  // stored on this host before the page first loads.
  const disconnect = attachHost(host, socketFrom(host.address));
  const profile = newProfile({ label: 'Home' });
  // One catch-all rule leads to a group whose first member is North, so without an override every
  // request leaves through North.
  await bridge.call(
    'file.write',
    appPath.profile(profile.id),
    `
proxies:
  - { name: North, type: socks5, server: 127.0.0.1, port: ${north.port} }
  - { name: South, type: socks5, server: 127.0.0.1, port: ${south.port} }
proxy-groups: [{ name: Proxy, type: select, proxies: [North, South] }]
rules: ["MATCH,Proxy"]`,
  );
  await profilesDao.put(profile);
  await preferences.saveConfig(
    Config({
      currentProfileId: profile.id,
      appSettingProps: AppSettingProps({ disclaimerAccepted: true }),
      patchBraskConfig: PatchBraskConfig({ mixedPort: port }),
    }),
  );
  disconnect();
  page = await openPage(host.address);
  await button(/^Start/)
    .first()
    .click();
});
afterAll(async () => {
  await closeBrowser();
  for (const server of [site, north, south]) server?.stop();
  await host.stop();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const open = (name: string) => page.getByRole('navigation').getByRole('button', { name }).click();
const back = () => page.keyboard.press('Escape');
const menuItem = (name: string) => page.getByRole('menuitem', { name }).click();

/**
 * Waits until no dialog matches at all: while several are stacked, `first()` still finds one. With
 * none open it returns at once.
 */
const sheetClosed = () => page.getByRole('dialog').first().waitFor({ state: 'detached' });

/** The list shows a change at once, but the sheet closes only when it is stored. */
async function saveSheet() {
  await button('Save').click();
  await sheetClosed();
}

async function openOverride() {
  await open('Profiles');
  await button('Show menu').click();
  await menuItem('More');
  await menuItem('Override');
}

/** Tabs to a button and presses keys on it. */
async function press(name: string | RegExp, ...keys: string[]) {
  // Matches only while the wanted button itself has the focus, so checking before each Tab leaves
  // a button that is already focused in place.
  const wanted = button(name).and(page.locator(':focus'));
  // Throwing after each Tab makes `waitFor` try again. If time runs out, that error names the
  // button that was not reached.
  await vi.waitFor(async () => {
    if ((await wanted.count()) > 0) return;
    await page.keyboard.press('Tab');
    throw new Error(`Tab has not reached ${name}`);
  });
  // Keys go to whatever has the focus at that moment, so a key that follows a move or an opened
  // sheet acts on the result of the one before.
  for (const key of keys) await page.keyboard.press(key);
}

const visit = (name: string) => fetchBy('http', port, `http://${name}:${site!.port}/`);
let visits = 0;
/** Retries a request until it goes through the proxy. */
const leavesThrough = (proxy: TestServer, domain: string) =>
  vi.waitFor(async () => {
    // Each attempt asks for a new name, such as visit1.news.test and then visit2.news.test, so a
    // host recorded by an earlier attempt or test cannot satisfy the check. A DOMAIN_SUFFIX rule
    // for news.test covers them all.
    const name = `visit${++visits}.${domain}`;
    expect(await visit(name)).toBe('200 hello');
    expect(proxy.hosts).toContain(name);
  });

test('a rule added by hand changes where the next request goes', async () => {
  // Without this baseline, the later request through South would not prove that the rule changed
  // anything.
  await leavesThrough(north!, 'news.test');
  await openOverride();
  await button('Custom').click();
  await button('Quick fill').click();
  await button('Confirm').click();
  // The number in the label is a count. It is 1 for the profile's MATCH rule and becomes 2 once
  // this test has added its own, which later tests rely on.
  await button('Rule 1').click();
  await button('Add').click();
  await button(/^Proxy type/).click();
  await button(/^DOMAIN_SUFFIX/).click();
  await field('Content').fill('news.test');
  await button(/^Split strategy/).click();
  await button(/^South/).click();
  expect(await axeViolations(page)).toEqual([]);
  await saveSheet();
  await button(/news\.test.*South/).waitFor();
  await back();
  await back();
  await leavesThrough(south!, 'news.test');
  // Only news.test is diverted. Other domains still fall through to MATCH and the Proxy group,
  // where North is selected.
  await leavesThrough(north!, 'other.test');
});

test('a group made by hand can be picked from on the proxies page', async () => {
  await openOverride();
  await button('Proxy group 1').click();
  await button('Add').click();
  await field('Name').fill('Mine');
  await button(/^Select proxies/).click();
  // Limited to the dialog, because the page behind it has an Add button too.
  await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
  for (const name of ['North', 'South']) await button(`Add ${name}`).click();
  await back();
  await back();
  expect(await axeViolations(page)).toEqual([]);
  await saveSheet();
  await button(/^Mine/).waitFor();
  await back();
  await button('Rule 2').click();
  await button(/^MATCH/).click();
  await button(/^Split strategy/).click();
  await button(/^Mine/).last().click();
  await saveSheet();
  await button(/^MATCH.*Mine/).waitFor();
  await back();
  await back();
  // The catch-all rule now points to Mine, which starts with its first member. North was added
  // first, so traffic moves only after South is picked below.
  await leavesThrough(north!, 'other.test');
  await open('Proxies');
  await page.getByRole('tab', { name: 'Mine' }).click();
  await page
    .getByRole('tabpanel', { name: 'Mine' })
    .getByRole('button', { name: /^South/ })
    .click();
  await leavesThrough(south!, 'other.test');
});

test('a script that renames proxies shows in the preview and in the core', async () => {
  await openOverride();
  await button('Script').first().click();
  await button('Go to configure script').click();
  await button('Add').click();
  await page.getByRole('textbox').last().click();
  // Selects the text already in the editor, so that the inserted script replaces it.
  await page.keyboard.press('Control+a');
  // `insertText` sends no key presses, so the editor cannot react to single keys while the script
  // goes in. The script renames the members of the groups too, since they refer to proxies by
  // name.
  await page.keyboard.insertText(`const main = (config) => {
  for (const proxy of config.proxies) proxy.name = 'My ' + proxy.name;
  for (const group of config['proxy-groups']) group.proxies = group.proxies.map((name) => 'My ' + name);
  return config;
}`);
  await button('Save').click();
  await field('Please enter a script name').fill('Rename');
  await button('Submit').click();
  // The list shows the script at once, but the editor covers it until the script is stored.
  await interactive(button(/^Rename/)).waitFor();
  await back();
  await page.getByRole('radio', { name: 'Rename' }).click();
  await button('Preview').click();
  await page.getByText('My North').first().waitFor();
  await back();
  await back();
  await open('Proxies');
  // The preview showed the renamed proxies before; here they must also appear on the proxies page.
  await button(/^My South/)
    .first()
    .waitFor();
});

test('a script that is edited from the tools reaches the core when its page is left', async () => {
  await open('Tools');
  for (const row of [/^Advanced configuration/, /^Script/, /^Rename/, 'Edit']) await button(row).click();
  await page.getByRole('textbox').last().click();
  await page.keyboard.press('Control+a');
  // This version no longer renames anything and replaces all rules with one that names South
  // directly, so the result does not depend on what a group has selected.
  await page.keyboard.insertText(`const main = (config) => ({ ...config, rules: ['MATCH,South'] });`);
  await button('Save').click();
  await button('Save').waitFor({ state: 'detached' });
  // The first Escape clears the selection.
  for (let left = 3; left > 0; left--) await back();
  await leavesThrough(south!, 'other.test');
});

test('switching back to standard restores the original behaviour', async () => {
  await openOverride();
  await button('Standard').click();
  expect(await axeViolations(page)).toEqual([]);
  await back();
  // The last script sent everything through South and the rule made by hand did so for news.test,
  // so North shows that neither applies any more.
  await leavesThrough(north!, 'news.test');
  await open('Proxies');
  await button(/^North/)
    .first()
    .waitFor();
  await page.getByRole('tab', { name: 'Mine' }).waitFor({ state: 'detached' });
});

test('items added and reordered by keyboard alone survive a restart', async () => {
  await openOverride();
  // The two rules and two groups made earlier are still stored under Custom, although Standard was
  // active in between.
  await press('Custom', 'Enter');
  await press('Rule 2', 'Enter');
  // MATCH moves above DOMAIN_SUFFIX, the order that is expected after the restart.
  await press(/^MATCH/, 'Alt+ArrowUp');
  expect(await axeViolations(page)).toEqual([]);
  await back();
  await press('Proxy group 2', 'Enter');
  // Mine moves above Proxy and keeps the focus, so Enter opens the group that was just moved.
  await press(/^Mine/, 'Alt+ArrowUp', 'Enter');
  await press(/^Select proxies/, 'Enter');
  // North moves below South. With DIRECT added afterwards, the members should read South, North,
  // DIRECT.
  await press('Remove North', 'Alt+ArrowDown');
  expect(await axeViolations(page)).toEqual([]);
  await press('Add', 'Enter');
  await press('Add DIRECT', 'Enter', 'Escape', 'Escape', 'Escape');
  await press('Confirm', 'Enter');
  // The sheet closes only once its content is stored, so the kill below cannot come before the
  // write.
  await sheetClosed();

  await page.close();
  await host.kill();
  // The same folder is used again, so whatever the lists show now was read back from disk.
  host = await startHost({ folder: host.folder });
  page = await openPage(host.address);
  await openOverride();
  // Rows inside an inert part belong to a screen that is covered by another and are left out.
  const rows = () => page.locator('li:not([inert] *)').allInnerTexts();
  // Compares the first line of each row, in order, and polls because the rows may appear late. An
  // extra or missing row fails as well.
  const listed = (...names: string[]) =>
    expect.poll(async () => (await rows()).map((text) => text.split('\n')[0])).toEqual(names);
  await button('Rule 2').click();
  await listed('MATCH', 'DOMAIN_SUFFIX');
  await back();
  await button('Proxy group 2').click();
  await listed('Mine', 'Proxy');
  await button(/^Mine/).click();
  await button(/^Select proxies/).click();
  await listed('South', 'North', 'DIRECT');
});
