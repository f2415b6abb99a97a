/**
 * Walks at random through starts, stops, switches, crashes, restarts and reloads: after each pause the page must show
 * what the phone really does. `npm run soak COUNT` takes many steps, the tests a few.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { freePort, startSite, type TestServer } from '../testing/servers.ts';
import { newPhone } from './new-phone.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { randomFrom } from '../testing/random.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';

const steps = Number(process.env.LUMVANE_SOAK ?? 12);
/** The file of the last one is spoilt once it is added. */
const profiles = ['North', 'South', 'Broken'];
const random = randomFrom(steps);
const anyOf = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)]!;

let host: TestHost;
let page: Page;
let port: number;
let subscription: TestServer;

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

async function spoil(proxy: string) {
  const folder = join(host.facts.home, 'profiles');
  for (const name of await readdir(folder)) {
    const text = await readFile(join(folder, name), 'utf8');
    await writeFile(join(folder, name), text.replace(`[${proxy}]`, '[Nope]'));
  }
}

beforeAll(async () => {
  port = await freePort();
  subscription = await startSite(({ url = '' }, response) => {
    const name = url.slice(1);
    response.setHeader('content-disposition', `attachment; filename=${name}`);
    response.end(`
proxies: [{ name: ${name} line, type: socks5, server: 127.0.0.1, port: 9 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${name} line] }]
rules: ["MATCH,DIRECT"]`);
  });
  host = await startHost({ folder: await newPhone(port) });
  page = await openPage(host.address);
  await button('Agree').click();
  for (const name of profiles) await addProfile(name);
  await spoil('Broken line');
});
afterAll(async () => {
  await closeBrowser();
  subscription.stop();
  await host.stop();
});

/** Asks the VPN service beside the page, as another connection of it. */
function askService(method: string, argument: string | null = null): Promise<unknown> {
  const socket = new WebSocket(`${host.address.replace('http', 'ws')}/bridge?token=${host.facts.token}`, {
    origin: host.address,
  });
  const args = ['com.tarnwell.brask/service', method, argument];
  return new Promise((resolve, reject) => {
    socket.once('open', () => socket.send(JSON.stringify({ id: 1, call: 'channel.invoke', args })));
    socket.once('message', (answer: Buffer) => {
      resolve((JSON.parse(answer.toString()) as { ok: unknown }).ok);
      socket.close();
    });
    socket.once('error', reject);
  });
}

/** Nothing when there is no core. */
const askCore = (method: string) => askService('invokeAction', JSON.stringify({ method, id: method }));

const listens = () =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => (socket.destroy(), resolve(true)));
    socket.on('error', () => resolve(false));
  });

async function tap() {
  await open('Dashboard');
  await button(/^(Start|Stop)/).click();
}

const walk: Record<string, () => Promise<unknown>> = {
  tap,
  // The button hands a tap on after 300 ms, so the second one meets the first on its way.
  'tap twice': () =>
    tap()
      .then(() => sleep(280 + random() * 100))
      .then(tap),
  'tap and wait': () => tap().then(() => sleep(300 + random() * 300)),
  switch: async () => {
    await open('Profiles');
    await button(anyOf(profiles)).first().click();
  },
  crash: () => askCore('crash'),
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

/** Compares what the page shows with what the phone does. Answers whether the proxy runs. */
async function expectTruth(): Promise<boolean> {
  await open('Dashboard');
  const shows = async (name: string | RegExp) => (await button(name).count()) > 0;
  const isRunning = await shows(/^Stop/);
  const shown = { port: isRunning, vpn: isRunning, core: await shows('Core status') };
  const real = {
    port: await listens(),
    vpn: (await askService('getRunTime')) !== 0,
    core: (await askCore('getIsInit')) !== null,
  };
  expect(shown).toEqual(real);
  expect(await shows('Connecting')).toBe(false);
  if (isRunning) expect(await askCore('getProxies')).toContain(`${await currentProfile()} line`);
  return isRunning;
}

/** A page that is right by chance, while something is still under way, is not right a moment later. */
async function expectLastingTruth(): Promise<boolean> {
  const isRunning = await expectTruth();
  await sleep(400);
  expect(await expectTruth()).toBe(isRunning);
  return isRunning;
}

test(`the page tells the truth after each of ${steps} steps`, { timeout: steps * 60_000 }, async () => {
  const taken: string[] = [];
  let running = 0;
  for (let step = 0; step < steps; step++) {
    for (let left = anyOf([1, 2, 3]); left > 0; left--) {
      const name = anyOf(Object.keys(walk));
      taken.push(name);
      await walk[name]!();
    }
    const isRunning = await vi.waitFor(expectLastingTruth).catch((error: unknown) => {
      throw new Error(`Step ${step}, after ${taken.slice(-6).join(', ')}`, { cause: error });
    });
    if (isRunning) running++;
  }
  console.log(`${steps} steps of ${taken.length} moves; the proxy ran after ${running} of them`);
  // A page that never starts the proxy would tell the truth, too.
  if (steps >= 100) expect(running).toBeGreaterThan(steps / 20);
});
