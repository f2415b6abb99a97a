/** Startup of the real page: the stored state that it finds, and the device's events. */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { fetchBy, freePort, startSite } from '../testing/servers.ts';
import { appPath } from '../src/common/app-path.ts';
import { deferred } from '../src/common/timing.ts';
import { service } from '../src/core/service.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { saveScript } from '../src/database/script-text.ts';
import { scriptsDao } from '../src/database/scripts-dao.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { newScript } from '../src/models/overwrite.ts';
import { newProfile, type Profile } from '../src/models/profile.ts';
import { AppSettingProps, Config } from '../src/models/settings.ts';
import { storeConfig } from '../src/native/preferences.ts';
import { closeBrowser, newContext, openPage, skipUntilVisible } from '../testing/open-page.ts';
import { connectHost, startHost, type TestHost } from '../testing/start-host.ts';

/**
 * The hooks renew `host` and `port` for each test, while the test itself must set `page`, through
 * `openApp` or directly, because the cleanup starts from `page.context()`.
 */
let host: TestHost;
let page: Page;
let port: number;

// Neither result depends on the other, so both are fetched at once. `void` drops the array that
// the assignment yields, so the hook returns nothing.
beforeEach(async () => void ([host, port] = await Promise.all([connectHost(), freePort()])));
afterEach(async () => {
  // A route handler may still be serving a worker, and would fail when its context closes.
  await page.context().unrouteAll({ behavior: 'ignoreErrors' });
  // The context still answers after a test has closed its page. It goes before the host, so no
  // open page is left talking to a host that has stopped.
  await page.context().close();
  // A test that kills the host must assign the restarted one to `host`, or this would stop the
  // wrong one and leave the new one running.
  await host.stop();
});
// The browser is shared by the tests of this file and closed once; what separates them is the
// context.
afterAll(closeBrowser);

/**
 * The smallest profile that lets traffic through: its single rule matches everything and connects
 * directly.
 */
const content = 'rules: ["MATCH,DIRECT"]';

/** Stores settings and a profile for the app to find. */
async function storeApp(
  settings: Partial<AppSettingProps> = {},
  fields: Partial<Profile> = {},
  excludeSSIDs: string[] = [],
) {
  // `fields` is spread last, so a test can override whatever `newProfile` sets. The id read below
  // is therefore the final one.
  const profile = { ...newProfile({ label: 'Mine' }), ...fields };
  // The file comes first, then the database row, then the settings that select the profile, so
  // nothing stored refers to something that does not exist yet.
  await bridge.call('file.write', appPath.profile(profile.id), content);
  await profilesDao.put(profile);
  // `mixedPort` is the port that `expectTraffic` probes. `settings` follows `disclaimerAccepted`,
  // so a test can pass false to get the terms.
  await storeConfig(
    Config({
      currentProfileId: profile.id,
      excludeSSIDs,
      appSettingProps: AppSettingProps({ disclaimerAccepted: true, ...settings }),
      patchBraskConfig: PatchBraskConfig({ mixedPort: port }),
    }),
  );
  return profile;
}

/**
 * Everything is stored before the page opens, since these tests are about what startup finds. A
 * test that must change the stored files first calls `storeApp` and opens the page itself.
 */
async function openApp(...stored: Parameters<typeof storeApp>) {
  const profile = await storeApp(...stored);
  page = await openPage(host.address);
  return profile;
}

/** Presses a button on the device's settings page. */
async function pressOnPhone(name: string, value = '') {
  // The form's secret is read from the page anew for each press and sent back with the host's own
  // origin, so this also works after a restart. Without a secret in the page, `exec` gives null
  // and the destructuring throws.
  const address = `${host.address}/phone`;
  const [, secret = ''] = /name="secret" value="(\w+)"/.exec(await (await fetch(address)).text())!;
  const body = new URLSearchParams({ secret, do: name, value });
  await fetch(address, { method: 'POST', body, headers: { origin: host.address } });
}

/**
 * A string matches part of the name and ignores case. `page` is read at the call, so the locator
 * belongs to the page that is current then.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * A function, because `host` is another one in each test.
 */
const preferencesFile = () => join(host.facts.home, 'shared_preferences.json');
const expectTraffic = (flows: boolean) =>
  vi.waitFor(async () => {
    // A refused connection becomes an empty string, which counts as no traffic instead of ending
    // the wait with an error. The wait ends at the first probe that agrees with `flows`.
    const response = await fetchBy('http', port, `${host.address}/facts.json`).catch(() => '');
    expect(response.startsWith('200')).toBe(flows);
  });

test('a page that finds the VPN on shows its run time, and the tile stops and starts it', async () => {
  await service.startVpn();
  // Taken after `startVpn` has resolved, so the VPN's own start time cannot be later.
  const since = Date.now();
  await openApp();
  await expectTraffic(true);
  // 3,723,000 ms are 3600 + 120 + 3 seconds, so the page should show 01:02:03 or slightly more.
  // The pattern leaves room up to 01:02:39, and the fixed clock keeps the figure from moving on.
  await page.clock.setFixedTime(since + 3_723_000);
  await page.reload();
  // The VPN began a little before `since`.
  await page.getByText(/^01:02:[0-3]\d$/).waitFor();
  await expectTraffic(true);
  await button('Core status').waitFor();

  // The stop comes from the device and not from the page, so the changed button shows that the
  // page follows the event.
  await pressOnPhone('stop');
  await button('Start').waitFor();
  await expectTraffic(false);
  await pressOnPhone('start');
  await button('Stop').waitFor();
  await expectTraffic(true);
});

test('auto-run starts the proxy, and after a host restart the page reports that it has stopped', async () => {
  await storeApp({ autoRun: true });
  page = await openPage(host.address, { hasClock: true });
  await expectTraffic(true);
  await button('Stop').waitFor();
  // The lookahead excludes only 00 seconds: 00:00:00 does not match and 00:00:01 does, so a match
  // shows that the run time is counting.
  await skipUntilVisible(page.getByText(/^00:00:(?!00)/));
  await host.kill();
  // The same folder keeps the stored state, and the same port keeps the open page's address valid.
  host = await startHost({ folder: host.folder, port: host.port });
  await page.getByText('the proxy was stopped. Start it again.').waitFor();
  // The phone page is fetched again at each attempt, and Start is pressed only once it offers the
  // shortcut.
  await expect.poll(async () => (await fetch(`${host.address}/phone`)).text()).toContain('value="shortcut"');
  await button('Start').click();
  await expectTraffic(true);
});

test('a tab first opened while the host is down loads when it is back, in a new build after a reload', async () => {
  await openApp();
  await button('Core status').waitFor();
  const tab = (name: string) => page.getByRole('navigation').getByText(name);
  // The host goes down before the first visit to Profiles, so the code for that tab cannot be
  // fetched at the click.
  await host.kill();
  await tab('Profiles').click();
  // The last page stays until the next one is loaded.
  expect(await button('Core status').isVisible()).toBe(true);
  host = await startHost({ folder: host.folder, port: host.port });
  // There is no second click: the tab has to finish loading by itself once the host answers.
  await page.getByText('Mine', { exact: true }).waitFor();

  // The title marks this document. Only a reload brings the real title back, which is what the
  // last line waits for.
  await page.evaluate(() => void (document.title = 'old build'));
  // The missing file stands for a build whose asset names have changed.
  await page.route('**/assets/Tools*', (route) => route.fulfill({ status: 404 }));
  // A real navigation gets the true page, so the reload works. Any other request for the address
  // gets HTML that names a different script, as a newer build would.
  await page.route(`${host.address}/`, async (route) => {
    if (route.request().isNavigationRequest()) return route.continue();
    return route.fulfill({ body: '<script src="/assets/another.js">' });
  });
  await tab('Tools').click();
  await expect.poll(() => page.title()).toBe('Lumvane');
});

test('the proxy follows a change of Wi-Fi, and the shortcut stops it while it is paused', async () => {
  const moveTo = (ssid: string) =>
    pressOnPhone('describe', JSON.stringify({ locationPermission: 0, wifi: { ssid } }));
  // The network is set before the app opens, so auto-run begins on one that is not excluded.
  await moveTo('Home');
  await openApp({ autoRun: true }, {}, ['Office']);
  await expectTraffic(true);
  // The proxy pauses on Office, resumes on Home and pauses again, so the loop ends with it paused.
  for (const ssid of ['Office', 'Home', 'Office']) {
    await moveTo(ssid);
    await expectTraffic(ssid === 'Home');
  }
  // Two moves to Office should log two stops. While there is no match yet, `match` gives null,
  // which fails the check and is polled again.
  await expect.poll(() => host.output().match(/VPN off/g)).toHaveLength(2);
  // While paused the proxy carries no traffic, so the Start button is what tells a stop from a
  // pause.
  await pressOnPhone('shortcut');
  await button('Start').waitFor();
});

test('pending deep links are offered one after another, and a link brings the app to the front', async () => {
  // The site gives the same profile for every path; the names only tell the links apart.
  const site = await startSite((_request, response) => response.end(content));
  onTestFinished(() => site.stop());
  const url = (name: string) => `http://127.0.0.1:${site.port}/${name}`;
  const openLink = (name: string) => pressOnPhone('link', `lumvane://install-config?url=${url(name)}`);
  // The dialog is found by its URL, which proves the order of the offers. Waiting until the URL is
  // gone keeps the next step from meeting the old dialog.
  const accept = async (name: string) => {
    await page
      .getByRole('dialog')
      .filter({ hasText: url(name) })
      .getByRole('button', { name: 'Confirm' })
      .click();
    await page.getByText(url(name)).waitFor({ state: 'detached' });
  };
  // Both links arrive before a page exists, so they have to wait for the app to open.
  for (const name of ['first', 'second']) await openLink(name);
  await openApp();
  await accept('first');
  await accept('second');
  // Going back from the first page leaves the app, so the third link finds it hidden.
  await page.goBack();
  await page.waitForFunction(() => document.visibilityState === 'hidden');
  await openLink('third');
  await accept('third');
  // One file for “Mine” and one for each of the three links.
  await expect.poll(() => readdir(appPath.profiles)).toHaveLength(4);
});

test('a broken profile selected during startup reverts to the active one', async () => {
  // Only the database row is stored and no file, so the profile can be selected but not used.
  await profilesDao.put(newProfile({ label: 'No file' }));
  await openApp({ autoRun: true });
  // “Mine” must be in use before the reload, or there would be no active profile to go back to.
  await expectTraffic(true);
  // The worker builds the configuration, so start-up waits for it.
  const [held, gate] = [deferred(), deferred()];
  // `held` reports that startup has asked for the worker, and `gate` keeps the answer back until
  // the test has selected the other profile. The route is on the context so that it also covers
  // requests that do not come from the page itself.
  await page.context().route('**/worker-*.js', async (route) => {
    held.resolve();
    await gate.promise;
    await route.continue();
  });
  await page.reload();
  await held.promise;
  await page.getByRole('navigation').getByRole('button', { name: 'Profiles' }).click();
  await button('No file').first().click();
  // Startup goes on only now, with the selection already changed under it.
  gate.resolve();
  await page.getByText('“No file” cannot be used').waitFor();
  await page.getByRole('button', { name: 'Mine', pressed: true }).waitFor();
  await expectTraffic(true);
});

test('an endless script fails the connect with a message, and the rest of startup continues', async () => {
  const script = await saveScript(newScript('Endless'), 'function main() { for (;;); }');
  await scriptsDao.put(script);
  await storeApp({ autoRun: true }, { overwriteType: 'script', scriptId: script.id });
  // The page is created without an address, because the route for the worker has to exist before
  // the first load.
  page = await (await newContext()).newPage();
  // `page.clock` does not reach workers, so theirs gains a second each time it is read.
  await page.context().route('**/worker-*.js', async (route) => {
    const response = await route.fetch();
    // The braces keep `time` from clashing with names in the worker's code. At 1000 ms per read,
    // ten reads use up the ten seconds, so the test does not wait for them.
    const fastClock = '{ let time = Date.now(); Date.now = () => (time += 1000); }';
    await route.fulfill({ response, body: fastClock + (await response.text()) });
  });
  await page.goto(host.address);
  await page.getByText('“Mine” cannot be used: The script was still running after 10 seconds').waitFor();
  await button('Start').waitFor();
  await expectTraffic(false);

  // The deep link listener is registered last.
  const site = await startSite((_request, response) => response.end(content));
  onTestFinished(() => site.stop());
  const url = `http://127.0.0.1:${site.port}/offered`;
  await pressOnPhone('link', `lumvane://install-config?url=${encodeURIComponent(url)}`);
  // An offered link therefore shows that startup ran to its end despite the failed connect.
  await page.getByText(url).waitFor();
  await button('Confirm').click();
  await expect.poll(() => readdir(appPath.profiles)).toHaveLength(2);
});

test('nothing is downloaded before the terms are accepted; then a profile that is due is refreshed', async () => {
  let downloads = 0;
  // Each response carries its number, so the stored file tells which download it came from.
  const site = await startSite((_request, response) => response.end(`${content} # ${++downloads}`));
  onTestFinished(() => site.stop());
  const url = `http://127.0.0.1:${site.port}/`;
  const { id } = await openApp({ disclaimerAccepted: false }, { url, autoUpdate: true });
  // Exit declines the terms, and the link opens the app again, which must ask again. Only Agree
  // may lead to the download.
  await button('Exit').click();
  await page.getByRole('link', { name: 'Open Lumvane' }).click();
  await button('Agree').click();
  await expect.poll(() => readFile(appPath.profile(id), 'utf8')).toBe(`${content} # 1`);
});

test('a setting that is changed right before a reload is kept', async () => {
  await openApp();
  // The button for the labels belongs to the wide layout.
  await page.setViewportSize({ width: 1000, height: 800 });
  await button('Show labels').click();
  await page.reload();
  // The settings are a JSON string inside a JSON file, so their quotes appear there with a
  // backslash.
  await expect.poll(() => readFile(preferencesFile(), 'utf8')).toContain('\\"showLabel\\":true');
});

test('a proxy and a mode that are chosen right before the page is closed reach the core', async () => {
  const { id } = await storeApp({ autoRun: true });
  const groups = 'proxy-groups: [{ name: G, type: select, proxies: [DIRECT, REJECT] }]';
  // This replaces the file that `storeApp` wrote. All traffic now goes through group G, so
  // choosing REJECT in it cuts the connection.
  await bridge.call('file.write', appPath.profile(id), `${groups}\nrules: ["MATCH,G"]`);
  page = await openPage(host.address);
  await expectTraffic(true);
  // The page closes straight after the click, with no wait for the choice to be saved or sent.
  const choose = async (place: string, choice: () => Locator) => {
    await page.getByRole('navigation').getByRole('button', { name: place }).click();
    await choice().click();
    await page.close();
  };
  await choose('Proxies', () => button('REJECT'));
  await expectTraffic(false);
  page = await openPage(host.address);
  // Direct mode passes by the rules, so traffic returns although G is still set to REJECT.
  await choose('Dashboard', () => page.getByRole('radio', { name: 'Direct' }));
  await expectTraffic(true);
});

test('the app starts, uses a profile and follows a swipe in a browser that differs as Safari does', async () => {
  const { id } = await storeApp();
  const groups = ['First', 'Second'].map((name) => `{ name: ${name}, type: select, proxies: [DIRECT] }`);
  const profile = `proxy-groups: [${groups.join()}]\nrules: ["MATCH,First"]`;
  await bridge.call('file.write', appPath.profile(id), profile);
  const context = await newContext();
  // The script runs before the page's own code, so the app never sees the removed features.
  await context.addInitScript(() => {
    for (const name of ['requestIdleCallback', 'onscrollend']) Reflect.deleteProperty(window, name);
    // Listening in the capture phase on the window comes before the app's listeners. Only the
    // browser's own events are stopped; those that a script dispatches pass.
    addEventListener('scrollend', (event) => event.isTrusted && event.stopImmediatePropagation(), true);
    // If another module imports a worker's entry, it runs again. Here that is because the URLs differ.
    window.Worker = class extends Worker {
      constructor(url: string | URL, options?: WorkerOptions) {
        super(`${String(url)}?entry`, options);
      }
    };
  });
  page = await context.newPage();
  await page.goto(host.address);
  await page.getByRole('navigation').getByRole('button', { name: 'Proxies' }).click();
  await page.getByRole('tab', { name: 'First', selected: true }).waitFor();
  const session = await context.newCDPSession(page);
  // A negative distance scrolls to the right, towards the second group.
  await session.send('Input.synthesizeScrollGesture', { x: 350, y: 500, xDistance: -300 });
  await page.getByRole('tab', { name: 'Second', selected: true }).waitFor();
});

test('settings that cannot be read give the error screen, whose details can be copied', async () => {
  // Both levels are valid JSON, so parsing succeeds and it is the value of `overrideDns` that
  // cannot be accepted.
  await writeFile(preferencesFile(), JSON.stringify({ version: 1, config: '{"overrideDns":5}' }));
  page = await openPage(host.address);
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await button('Copy Details').click();
  await page.getByText('Error details copied to clipboard').waitFor();
  // The final dot requires at least one character of stack trace after the heading.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
    /^=== ERROR ===\nLocal data is damaged\. A reset is required to fix this issue\.\n\n=== STACK TRACE ===\n./,
  );
});

test('corrupt preferences are cleared on request, and the app exits', async () => {
  // Unlike the damaged settings above, this file is not even JSON.
  await writeFile(preferencesFile(), '{ half');
  page = await openPage(host.address);
  await page.getByText('The cache is corrupt').waitFor();
  await button('Confirm').click();
  await page.getByRole('link', { name: 'Open Lumvane' }).click();
  await button('Agree').waitFor();
});

test('a page opened beside the rail survives a rotation; back closes it, then leaves the app', async () => {
  await openApp();
  await page.setViewportSize({ width: 1000, height: 400 });
  await page.getByRole('navigation').getByRole('button', { name: 'Tools' }).click();
  await button(/^Theme/).click();
  await page.getByText('Theme mode').waitFor();
  await page.setViewportSize({ width: 400, height: 1000 });
  // The wait shows that the narrow layout is in place. The next check does not retry, so before
  // that it could pass on the old layout.
  await button('Show labels').waitFor({ state: 'detached' });
  expect(await page.getByText('Theme mode').isVisible()).toBe(true);
  // The first step back closes only the theme page; the second has nothing left to close and hides
  // the app.
  await page.goBack();
  await page.getByText('Theme mode').waitFor({ state: 'detached' });
  await page.goBack();
  await page.waitForFunction(() => document.visibilityState === 'hidden');
});
