/*
 * Drives the settings page over HTTP as a browser would and watches the effects from the app's
 * side of the bridge. One host serves both tests. `press` first loads the page to obtain the form
 * secret, then posts the form. The first test follows button presses to the events they cause; the
 * second checks which forms may change `phone.json`.
 */
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { request, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const address = () => `${host.address}/phone`;
const secret = async () =>
  /name="secret" value="(\w+)"/.exec(await (await fetch(address())).text())?.[1] ?? '';

/**
 * `fields` is spread last so that a test can replace the secret. Redirects are not followed,
 * because the 303 itself is the sign of success.
 */
async function press(fields: Record<string, string>, origin = host.address): Promise<number> {
  const body = new URLSearchParams({ secret: await secret(), ...fields });
  return (await fetch(address(), { method: 'POST', body, headers: { origin }, redirect: 'manual' })).status;
}

test('the buttons of the settings page send events to the app', async () => {
  const received: string[] = [];
  const stop = bridge.on('channel.event', ({ channel, method }) => received.push(`${channel} ${method}`));
  const link = 'lumvane://install-config?url=https%3A%2F%2Fsite.test%2Fa';
  // Subscribes before the button is pressed, so the event cannot be missed.
  const linked = new Promise<void>((resolve) => void bridge.on('phone.link', () => resolve()));
  await bridge.invoke('com.tarnwell.brask/app', 'initShortcuts', 'Toggle <b>');
  expect(await (await fetch(address())).text()).toContain('Toggle &#60;b&#62;');
  for (const button of ['start', 'stop', 'shortcut']) expect(await press({ do: button })).toBe(303);
  expect(await press({ do: 'link', value: link })).toBe(303);
  await linked;
  // Taking a link removes it, so the second call returns null.
  expect([await bridge.call('phone.takeLink'), await bridge.call('phone.takeLink')]).toEqual([link, null]);
  expect(received).toEqual(['start', 'stop', 'toggle'].map((method) => `com.tarnwell.brask/tile ${method}`));
  stop();
});

test('the settings page saves a valid description and rejects invalid or forged forms', async () => {
  const now = () => readFile(join(host.folder, 'phone.json'), 'utf8');
  const value = '{ "sdk": 29 }';
  expect(await press({ do: 'describe', value })).toBe(303);
  expect(await press({ do: 'describe', value: '{ "sdk": "new" }' })).toBe(400);
  // Here the secret is right and the origin wrong; in the next form it is the other way round.
  // Either fault alone must be enough for a 403.
  expect(await press({ do: 'describe', value: '{}' }, 'http://site.test')).toBe(403);
  expect(await press({ do: 'describe', value: '{}', secret: 'guessed' })).toBe(403);
  expect(await now()).toBe(value);

  // A form that is too large is rejected by its headers, before any of it is read.
  const headers = { Origin: host.address, 'Content-Length': 2_000_000 };
  const large = request(address(), { method: 'POST', headers }).on('error', () => {});
  // Sends the headers without a body, so a host that waited for the body would never answer.
  large.flushHeaders();
  const [response] = (await once(large, 'response')) as [IncomingMessage];
  expect(response.statusCode).toBe(403);
  large.destroy();
});
