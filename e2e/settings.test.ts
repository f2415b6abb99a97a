/** The settings in the real page: their effect on traffic and appearance, and their accessibility. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge, attachHost } from '../bridge/client.ts';
import { fetchBy, freePort, startSite } from '../testing/servers.ts';
import { appPath } from '../src/common/app-path.ts';
import { restoreAll } from '../src/database/bulk-writes.ts';
import { loadAppLocalizations, type AppLocalizations } from '../src/l10n/localizations.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { ProfileRuleLink, Script } from '../src/models/overwrite.ts';
import { Profile } from '../src/models/profile.ts';
import { fromRuleText } from '../src/models/rule-line.ts';
import { AppSettingProps, Config, DAVProps, defaultTheme, TextScale } from '../src/models/settings.ts';
import { MigrationData } from '../src/models/task-data.ts';
import { preferences } from '../src/native/preferences.ts';
import { closeBrowser, interactive, openPage } from '../testing/open-page.ts';
import { axeViolations } from './axe-violations.ts';
import { socketFrom, startHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
let page: Page;
// Both variables are read when the test ends, so a test that restarts must put the new page and
// host into them.
afterEach(async () => {
  await page.close();
  await host.stop();
});
afterAll(closeBrowser);

/** Starts a host with a rule, a script and a profile that sends everything directly. */
async function startApp(settings: Partial<Config>, app: Partial<AppSettingProps> = {}): Promise<void> {
  host = await startHost();
  // For the set-up, the test itself acts as the host's client, so that the helpers below can write
  // through the bridge without a page.
  const disconnect = attachHost(host, socketFrom(host.address));
  const data = MigrationData({
    profiles: [Profile({ id: 1n, label: 'Home', autoUpdateDuration: 0 })],
    scripts: [Script({ id: 2n, label: 'Mine', lastUpdateTime: { us: 0, utc: false } })],
    rules: [fromRuleText('DOMAIN,ads.example,REJECT', 3n)],
    links: [ProfileRuleLink({ ruleId: 3n })],
  });
  await restoreAll(data, { isOverride: true });
  // The restored data has only the entry of the profile. Its text is a file of its own, and
  // without it there would be no rules to apply.
  await bridge.call('file.write', appPath.profile(1n), 'rules: ["MATCH,DIRECT"]');
  const appSettingProps = AppSettingProps({ disclaimerAccepted: true, ...app });
  // `settings` comes last and can replace any default here, including `appSettingProps` as a
  // whole. To change single fields of that, use `app`.
  await preferences.saveConfig(Config({ currentProfileId: 1n, appSettingProps, ...settings }));
  // Ends the test's connection before a page is opened, so the two do not compete for the host.
  disconnect();
}

/** The first control on the top page whose name starts with `name`. */
const control = (name: string, role: 'button' | 'switch' | 'menuitem' | 'radio' = 'button') =>
  interactive(page.getByRole(role, { name: new RegExp(`^${name}`) })).first();
/**
 * The exact name matters, as a text box is otherwise found by any part of its label.
 */
const fill = (name: string, text: string) => page.getByRole('textbox', { name, exact: true }).fill(text);
/**
 * One after the other, because each name may only appear on the page or dialog that the previous
 * tap opens.
 */
async function tap(...names: string[]): Promise<void> {
  for (const name of names) await control(name).click();
}

test('a new port and a hosts entry take effect at once, and after a restart', async () => {
  const site = await startSite((_request, response) => response.end('hello'));
  onTestFinished(() => site.stop());
  // Goes through the proxy on the given port, so an answer shows both that the port is open and
  // that the name was resolved.
  const visit = (port: number, name: string) => fetchBy('http', port, `http://${name}:${site.port}/`);
  const first = await freePort();
  await startApp({ patchBraskConfig: PatchBraskConfig({ mixedPort: first }) });
  page = await openPage(host.address);
  await tap('Start');
  await vi.waitFor(async () => expect(await visit(first, '127.0.0.1')).toBe('200 hello'));

  const second = await freePort();
  await tap('Tools', 'Basic configuration', 'Port');
  await fill('Mixed Port', String(second));
  await tap('Submit');
  await vi.waitFor(async () => expect(await visit(second, '127.0.0.1')).toBe('200 hello'));
  // The old port has to be closed, not just joined by the new one.
  await expect(visit(first, '127.0.0.1')).rejects.toThrow('fetch failed');

  await tap('Hosts', 'Add');
  await fill('Key', 'nas.test');
  await fill('Value', '127.0.0.1');
  await tap('Confirm', 'Back', 'Back');
  // The name leads to the site only through the new entry, and the core applies it while it is
  // running.
  await vi.waitFor(async () => expect(await visit(second, 'nas.test')).toBe('200 hello'));
  await tap('Application');
  await control('AutoRun', 'switch').click();
  const saved = () => readFile(join(host.folder, 'home/shared_preferences.json'), 'utf8');
  // `\W+` accepts any quotes, backslashes and colons between key and value. The wait is needed
  // because the host is killed next, and a setting not yet on disk would be lost.
  await expect.poll(saved).toMatch(/autoRun\W+true/);
  await page.close();
  await host.kill();
  host = await startHost({ folder: host.folder });
  page = await openPage(host.address);
  // Nobody taps "Start" this time: the connection comes from AutoRun, the port and the hosts entry
  // from the saved settings.
  await vi.waitFor(async () => expect(await visit(second, 'nas.test')).toBe('200 hello'));
});

test('the theme changes at once on its own page, on the pages below it and in dialogs', async () => {
  await startApp({});
  page = await openPage(host.address);
  await tap('Tools', 'Theme');
  /** The theme variables that a text inherits. */
  const look = (text: string) =>
    page
      .getByText(text, { exact: true })
      .last()
      .evaluate((element) => {
        const style = getComputedStyle(element);
        return ['--primary', '--surface', '--text-scale'].map((name) => style.getPropertyValue(name)).join();
      });
  // Collects each look so far. A change must produce one that has not occurred before, so a
  // setting without effect, or one that only undoes another, is noticed.
  const seen = [await look('Theme mode')];
  for (const change of [
    () => tap('#03A9F4'),
    () => tap('Content').then(() => control('Monochrome', 'radio').click()),
    () => page.emulateMedia({ colorScheme: 'dark' }),
    () => control('Pure black', 'switch').click(),
    () =>
      control('Text Scaling', 'switch')
        .click()
        .then(() => page.getByRole('slider').press('End')),
    () => tap('Light'),
  ]) {
    await change();
    await expect.poll(() => look('Theme mode')).not.toBeOneOf(seen);
    seen.push(await look('Theme mode'));
    // "Basic configuration" is on the page below, which must already have followed while it is
    // covered.
    expect(await look('Basic configuration')).toBe(seen.at(-1));
  }
  await tap('Reset');
  // The dialog is only opened and not confirmed, so it has to show the latest look.
  expect(await look('Make sure to reset')).toBe(seen.at(-1));
});

/** The label that opens a page or dialog, and the entries that can be opened from there. */
type MenuEntry = [name: string, further?: MenuEntry[]];
/**
 * The names come from the translations, so the same tree works in every tested language. "Hosts"
 * and "DNS" are written out, as they are not translated.
 */
const menuTree = (texts: AppLocalizations): MenuEntry[] => [
  [texts.resources, [[texts.edit]]],
  [texts.language],
  [texts.theme, [[texts.add]]],
  [texts.backupAndRestore, [[texts.edit], [texts.restore]]],
  [texts.accessControl],
  [texts.basicConfig, [[texts.port], ['Hosts', [[texts.add]]]]],
  [
    texts.advancedConfig,
    [[texts.network, [[texts.bypassDomain]]], [texts.onDemand], ['DNS'], [texts.addedRules], [texts.script]],
  ],
  [texts.application],
  [texts.developerMode],
  [texts.about],
];

/** Text that overflows its box, except for ellipses and horizontally scrolling rows, which are intended. */
const overflowing = () =>
  page.locator('body *:not([inert], [inert] *)').evaluateAll((elements) =>
    elements
      .filter((element) => {
        // `scrollWidth` beyond `clientWidth` means that content sticks out. Four pixels are
        // tolerated: a box of 100 passes with content of 104 and is reported with 105. Inline
        // elements report a width of 0, and the limit of 1 leaves them out together with boxes of
        // a single pixel.
        const { display, overflowX, textOverflow } = getComputedStyle(element);
        const isMeant = textOverflow === 'ellipsis' || (display === 'flex' && overflowX === 'auto');
        return !isMeant && element.clientWidth > 1 && element.scrollWidth > element.clientWidth + 4;
      })
      .flatMap(({ textContent }) => (textContent ? [`too wide: ${textContent.slice(0, 60)}`] : [])),
  );

test.for([
  { locale: 'en', isDark: false },
  // It has the longest words.
  { locale: 'ru', isDark: true },
])(
  'every page fits at the largest text size and is accessible ($locale, dark: $isDark)',
  async ({ locale, isDark }) => {
    await startApp(
      {
        themeProps: { ...defaultTheme, textScale: TextScale({ enable: true, scale: 1.4 }) },
        davProps: DAVProps({ uri: 'http://127.0.0.1:1/', user: 'ann' }),
        excludeSSIDs: ['Office'],
      },
      { locale, developerMode: true },
    );
    page = await openPage(host.address, { isDark });
    const texts = await loadAppLocalizations(locale);
    // Gathered over the whole walk, so that one run reports every page and not only the first with
    // a problem.
    const violations: string[] = [];
    async function look(name: string): Promise<void> {
      // Content that is still loading could hide a violation. Progress bars on covered pages do
      // not count.
      await page.waitForFunction(() => !document.querySelector(':not([inert] *)[role=progressbar]'));
      const found = [...(await overflowing()), ...(await axeViolations(page))];
      violations.push(...found.map((violation) => `${name}: ${violation}`));
    }
    // Opens an entry, visits everything below it, and checks it last. For the theme: open it, open
    // and check "Add", press Escape, check the theme page. Closing an entry is left to the caller,
    // so the outermost page stays open for the steps after the walk.
    async function walk([name, further = []]: MenuEntry): Promise<void> {
      await tap(name);
      for (const entry of further) {
        await walk(entry);
        await page.keyboard.press('Escape');
        // The entry's own control is usable again only when its page has closed, and the next tap
        // relies on that.
        await control(entry[0]).waitFor();
      }
      // On the way back, when the page has surely been loaded.
      await look(name);
    }
    await walk([texts.tools, menuTree(texts)]);
    // The settings of the access control are reached through a menu and not a button, so the tree
    // cannot describe them.
    await tap(texts.accessControl, texts.showMenu);
    await control(texts.settings, 'menuitem').click();
    await look(texts.accessControlSettings);
    expect(violations).toEqual([]);
  },
);
