/**
 * Walks at random through starts, stops, switches, crashes, restarts and reloads: after each pause the page must show
 * what the phone really does. `npm run soak COUNT` takes many steps, the tests a few.
 */
import { connect } from 'node:net';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { freePort, startSite, type TestServer } from '../host/core/test-core.ts';
import { newPhone } from './new-phone.ts';
import { closeBrowser, openPage } from './open-page.ts';
import { randomFrom } from './random.ts';
import { startHost, type TestHost } from './start-host.ts';

const steps = Number(process.env.LUMVANE_SOAK ?? 12);
const profiles = ['North', 'South'];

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
});
afterAll(async () => {
  await closeBrowser();
  subscription.stop();
  await host.stop();
});

/** Asks the core beside the page, as another connection of it. */
function askCore(method: string): Promise<string> {
  const socket = new WebSocket(`${host.address.replace('http', 'ws')}/bridge?token=${host.facts.token}`, {
    origin: host.address,
  });
  const action = JSON.stringify({ method, data: null, id: method });
  const args = ['com.tarnwell.brask/service', 'invokeAction', action];
  return new Promise((resolve, reject) => {
    socket.once('open', () => socket.send(JSON.stringify({ id: 1, call: 'channel.invoke', args })));
    socket.once('message', (answer: Buffer) => {
      resolve(answer.toString());
      socket.close();
    });
    socket.once('error', reject);
  });
}

const listens = () =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => (socket.destroy(), resolve(true)));
    socket.on('error', () => resolve(false));
  });

const walk: Record<string, () => Promise<unknown>> = {
  tap: async () => {
    await open('Dashboard');
    await button(/^(Start|Stop)/).click();
  },
  'tap twice': async () => {
    await open('Dashboard');
    await button(/^(Start|Stop)/).dblclick();
  },
  switch: async () => {
    const current = await currentProfile();
    await button(profiles.find((name) => name !== current)!)
      .first()
      .click();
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

/** Compares what the page shows with what the phone does. */
async function expectTruth() {
  await open('Dashboard');
  const isShownRunning = (await button(/^Stop/).count()) === 1;
  expect(await listens()).toBe(isShownRunning);
  if (isShownRunning) expect(await askCore('getProxies')).toContain(`${await currentProfile()} line`);
}

test(
  `the page tells the truth after each of ${steps} steps`,
  { timeout: 30_000 + steps * 15_000 },
  async () => {
    const random = randomFrom(steps);
    const taken: string[] = [];
    const names = Object.keys(walk);
    for (let i = 0; i < steps; i++) {
      const count = 1 + Math.floor(random() * 2);
      for (let j = 0; j < count; j++) {
        const name = names[Math.floor(random() * names.length)]!;
        taken.push(name);
        await walk[name]!();
      }
      await vi.waitFor(expectTruth, { timeout: 12_000, interval: 500 }).catch(async (error: unknown) => {
        throw new Error(`After ${taken.slice(-6).join(', ')}`, { cause: error });
      });
    }
  },
);
