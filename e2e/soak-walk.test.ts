/**
 * A random walk through starts, stops, switches, edits, syncs, restores, crashes, restarts and reloads. After each
 * step the page must show the host's actual state, and a request must take the route that the page shows.
 * `npm run soak COUNT` takes many steps, `npm test` a few.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { errors, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import {
  fetchBy,
  freePort,
  isListening,
  startSite,
  startSocks5,
  type TestServer,
} from '../testing/servers.ts';
import { newDataFolder } from './new-data-folder.ts';
import { closeBrowser, interactive, openPage } from '../testing/open-page.ts';
import { randomFrom } from '../testing/random.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';

const steps = Number(process.env.LUMVANE_SOAK ?? 12);
/** The last profile's file is corrupted after it is added. */
const profiles = ['North', 'South', 'Broken'];
const sides = ['left', 'right'];
const random = randomFrom(steps);
const anyOf = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)]!;

let host: TestHost;
let page: Page;
let port: number;
let subscription: TestServer;
let site: TestServer;
/** Each proxy of each profile has a server of its own. */
const upstreams = new Map<string, TestServer>();
/** Target of the added rule for the site. It is not read from its page, because leaving that applies the profile. */
let ruleTarget = 'MATCH';
/** Traffic left, which the provider writes into the names of its proxies. */
let gigabytes = 99;
/** Changes a profile without changing its routes, so that the core is set up again. */
let revision = 0;
/** How the provider's server responds to the next request for a profile. */
let nextResponse: 'good' | 'error' | 'late' = 'good';
/** The routes that requests have taken. */
const routes = new Set<string>();

const button = (name: string | RegExp) => page.getByRole('button', { name });
const open = (name: string) => page.getByRole('navigation').getByRole('button', { name }).click();

async function addProfile(name: string) {
  await open('Profiles');
  await button('Add Profile').click();
  await button(/URL/).click();
  await page.getByRole('textbox').fill(`http://127.0.0.1:${subscription.port}/${name}`);
  await button('Submit').click();
  await button(name).first().waitFor();
}

async function corrupt(proxy: string) {
  const folder = join(host.facts.home, 'profiles');
  for (const name of await readdir(folder)) {
    if (!name.endsWith('.yaml')) continue;
    const text = await readFile(join(folder, name), 'utf8');
    await writeFile(join(folder, name), text.replace(`[${proxy} `, '[Nope '));
  }
}

const lists = new Map([
  ['short', 'a.example'],
  // Takes the core about a second to set up.
  ['long', Array.from({ length: 150_000 }, (_, i) => `${i}.example`).join('\n')],
]);

function profileText(name: string): string {
  const names = sides.map((side) => `${name} ${side}`);
  const shownName = (each: string) => `${each} ${gigabytes} GB`;
  const proxies = names.map(
    (each) =>
      `{ name: ${shownName(each)}, type: socks5, server: 127.0.0.1, port: ${upstreams.get(each)!.port} }`,
  );
  const list = `http://127.0.0.1:${subscription.port}/${name === 'South' ? 'long' : 'short'}`;
  return `
proxies: [${proxies.join()}]
proxy-groups: [{ name: Proxy, type: select, proxies: [${names.map(shownName).join()}] }]
rule-providers: { blocked: { type: http, behavior: domain, format: text, url: "${list}" } }
rules: ["RULE-SET,blocked,REJECT", "MATCH,Proxy"]
revision: ${revision++}`;
}

/** The provider's server. */
async function respond({ url = '' }: IncomingMessage, response: ServerResponse): Promise<void> {
  const name = url.slice(1);
  if (lists.has(name)) return void response.end(lists.get(name));
  const kind = nextResponse;
  nextResponse = 'good';
  const text = kind === 'error' ? '{"status":"fail","message":"Token is expired"}' : profileText(name);
  if (kind === 'late') await sleep(2000);
  response.setHeader('content-disposition', `attachment; filename=${name}`);
  response.end(text);
}

/** Opens a page of the tools, does the work there, and goes back. */
async function inTools(rows: readonly RegExp[], work: () => Promise<void>) {
  await open('Tools');
  for (const row of rows) await button(row).click();
  await work();
  for (const row of rows.toReversed()) {
    await page.keyboard.press('Escape');
    await interactive(button(row)).waitFor();
  }
}

const editRule = (control: RegExp, target: string) =>
  inTools([/^Advanced configuration/, /^Added rules/], async () => {
    await button(control).last().click();
    await page.getByRole('textbox', { name: 'Content' }).fill('localhost');
    await page.getByRole('combobox').selectOption(target);
    await button('Confirm').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    ruleTarget = target;
  });

async function confirm(message: string) {
  await page.getByText(message).waitFor();
  await button('Confirm').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

const backUp = () =>
  inTools([/^Backup and Restore/], async () => {
    await button('Backup local data to local').click();
    await confirm('Backup success');
  });

const restore = () =>
  inTools([/^Backup and Restore/], async () => {
    const folder = join(host.folder, 'downloads');
    const chosen = page.waitForEvent('filechooser');
    await button('Restore data via file').click();
    await button('Restore all data').click();
    await (await chosen).setFiles(join(folder, (await readdir(folder))[0]!));
    await confirm('Restore success');
    ruleTarget = 'MATCH';
  });

beforeAll(async () => {
  port = await freePort();
  site = await startSite((_request, response) => response.end('hello'));
  for (const name of profiles)
    for (const side of sides) upstreams.set(`${name} ${side}`, await startSocks5());
  subscription = await startSite((request, response) => void respond(request, response));
  host = await startHost({ folder: await newDataFolder(port) });
  page = await openPage(host.address);
  const failedSync = page.getByRole('dialog', { name: 'tip' }).filter({ hasNotText: 'success' });
  await page.addLocatorHandler(failedSync, () => failedSync.getByRole('button', { name: 'Confirm' }).click());
  await button('Agree').click();
  for (const name of profiles) await addProfile(name);
  await corrupt('Broken left');
  await editRule(/^Add$/, ruleTarget);
  await backUp();
});
afterAll(async () => {
  await closeBrowser();
  for (const server of [subscription, site, ...upstreams.values()]) server.stop();
  await host.stop();
});

/** Calls the VPN service over a separate connection, without replacing the page. */
function callService(method: string, argument: string | null = null): Promise<unknown> {
  const socket = new WebSocket(`${host.address.replace('http', 'ws')}/bridge?token=${host.facts.token}`, {
    origin: host.address,
  });
  const args = ['com.tarnwell.brask/service', method, argument];
  return new Promise((resolve, reject) => {
    socket.once('open', () => socket.send(JSON.stringify({ id: 1, call: 'channel.invoke', args })));
    socket.once('message', (response: Buffer) => {
      resolve((JSON.parse(response.toString()) as { ok: unknown }).ok);
      socket.close();
    });
    socket.once('error', reject);
  });
}

/** Resolves with null if the core is not running. */
const callCore = (method: string) => callService('invokeAction', JSON.stringify({ method, id: method }));

async function tap() {
  await open('Dashboard');
  await button(/^(Start|Stop)/).click();
}

async function openGroup(name: string, timeout = 5000) {
  await page.getByRole('navigation').getByRole('button', { name: 'Proxies' }).click({ timeout });
  await page.getByRole('tab', { name }).click({ timeout });
  return page.getByRole('tabpanel', { name });
}

async function pick() {
  const timeout = 500;
  try {
    const group = await openGroup('Proxy', timeout);
    await group.getByRole('button', { name: anyOf(sides) }).click({ timeout });
  } catch (error) {
    // In direct mode, or without an accepted profile, there is nothing to pick.
    if (!(error instanceof errors.TimeoutError)) throw error;
  }
}

/** Does nothing while the profile is being synced. Leaves out the broken one, which this would repair. */
async function sync(response: typeof nextResponse = 'good') {
  await open('Profiles');
  const profile = button(anyOf(['North', 'South'])).first();
  await profile.waitFor();
  const menu = profile.locator('..').getByRole('button', { name: 'Show menu' });
  if (!(await menu.isVisible())) return;
  await menu.click();
  nextResponse = response;
  await page.getByRole('menuitem', { name: 'Sync' }).click();
}

const walk: Record<string, () => Promise<unknown>> = {
  tap,
  // The button debounces for 300 ms, so the second tap arrives while the first is in flight.
  'tap twice': () =>
    tap()
      .then(() => sleep(280 + random() * 100))
      .then(tap),
  'tap and wait': () => tap().then(() => sleep(300 + random() * 300)),
  switch: async () => {
    await open('Profiles');
    await button(anyOf(profiles)).first().click();
  },
  pick,
  'sync, then pick during the set-up': async () => {
    await sync();
    await sleep(500 + random() * 1000);
    await pick();
  },
  'sync renamed proxies': () => {
    gigabytes--;
    return sync();
  },
  'sync with an error': () => sync('error'),
  'sync with a late response': () => sync('late'),
  mode: async () => {
    await open('Dashboard');
    await page.getByRole('radio', { name: anyOf(['Rule', 'Rule', 'Global', 'Direct']) }).click();
  },
  rule: () => editRule(/localhost/, anyOf(['MATCH', 'DIRECT', 'REJECT'])),
  restore,
  crash: () => callCore('crash'),
  reload: () => page.reload(),
  restart: async () => {
    await host.kill();
    host = await startHost({ folder: host.folder, port: host.port });
  },
};

async function currentProfile(): Promise<string> {
  await open('Profiles');
  return (await page.getByRole('button', { pressed: true }).first().getAttribute('aria-label'))!;
}

/** The proxy that a group's selected card resolves to. */
async function markedProxy(group: string): Promise<string> {
  const card = (await openGroup(group)).getByRole('button', { pressed: true });
  const name = (await card.getAttribute('aria-label', { timeout: 5000 }))!;
  return name === 'Proxy' ? markedProxy(name) : name.replace(/ \d+ GB$/, '');
}

/** The route according to the page: DIRECT, REJECT or the name of a proxy. */
async function shownRoute(): Promise<string> {
  await open('Dashboard');
  const isMode = (name: string) => page.getByRole('radio', { name }).isChecked();
  if (await isMode('Direct')) return 'DIRECT';
  if (await isMode('Global')) return markedProxy('GLOBAL');
  return ruleTarget === 'MATCH' ? markedProxy('Proxy') : ruleTarget;
}

async function realRoute(): Promise<string> {
  for (const { hosts } of upstreams.values()) hosts.length = 0;
  const response = await fetchBy('http', port, `http://localhost:${site.port}/`).catch(() => null);
  if (response !== '200 hello') return 'REJECT';
  return [...upstreams].find(([, { hosts }]) => hosts.includes('localhost'))?.[0] ?? 'DIRECT';
}

/** Compares what the page shows with the host's actual state. Returns whether the proxy is running. */
async function expectActualState(): Promise<boolean> {
  await open('Dashboard');
  const shows = async (name: string | RegExp) => (await button(name).count()) > 0;
  const isRunning = await shows(/^Stop/);
  const shown = { port: isRunning, vpn: isRunning, core: await shows('Core status') };
  const real = {
    port: await isListening(port),
    vpn: (await callService('getRunTime')) !== 0,
    core: (await callCore('getIsInit')) !== null,
  };
  expect(shown).toEqual(real);
  expect(await shows('Connecting')).toBe(false);
  if (!isRunning) return false;
  expect(await callCore('getProxies')).toContain(`${await currentProfile()} left`);
  const route = await realRoute();
  expect(route).toBe(await shownRoute());
  routes.add(route);
  return true;
}

/** Checks twice, because the page could match by chance while an operation is still in flight. */
async function expectStableState(): Promise<boolean> {
  const isRunning = await expectActualState();
  await sleep(400);
  expect(await expectActualState()).toBe(isRunning);
  return isRunning;
}

test(
  `the page shows the actual state after each of ${steps} steps`,
  { timeout: steps * 60_000 },
  async () => {
    const taken: string[] = [];
    let running = 0;
    for (let step = 0; step < steps; step++) {
      const failWithMoves = (cause: unknown): never => {
        throw new Error(`Step ${step}, after ${taken.slice(-6).join(', ')}`, { cause });
      };
      for (let left = anyOf([1, 2, 3]); left > 0; left--) {
        const name = anyOf(Object.keys(walk));
        taken.push(name);
        await walk[name]!().catch(failWithMoves);
      }
      const isRunning = await vi.waitFor(expectStableState).catch(failWithMoves);
      if (isRunning) running++;
    }
    console.log(`${steps} steps of ${taken.length} moves; the proxy ran after ${running} of them`);
    console.log(`Requests left by ${[...routes].join(', ')}`);
    // A page that never starts the proxy would also pass the checks above.
    if (steps >= 100) expect(running).toBeGreaterThan(steps / 20);
    if (steps >= 300) expect(routes.size).toBeGreaterThan(3);
  },
);
