import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { commonPrint } from '../common/app-log.ts';
import { listenForAppLinks } from './app-links.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

async function openLink(value: string): Promise<void> {
  const page = `${host.address}/phone`;
  const secret = /name="secret" value="(\w+)"/.exec(await (await fetch(page)).text())?.[1] ?? '';
  const body = new URLSearchParams({ secret, do: 'link', value });
  const { status } = await fetch(page, {
    method: 'POST',
    body,
    headers: { origin: host.address },
    redirect: 'manual',
  });
  expect(status).toBe(303);
}

test('each link offers its URL once: the one that opened the app, and every later one', async () => {
  const logged: string[] = [];
  const stopLog = commonPrint.listen((line) => logged.push(line));
  const offered = vi.fn<(url: string) => void>();
  await openLink('lumvane://install-config?url=https%3A%2F%2Fsite.test%2Fa%3Ftoken%3Dsecret');
  listenForAppLinks(() => expect.unreachable())();
  const stop = listenForAppLinks(offered);
  await vi.waitFor(() => expect(offered).toHaveBeenCalledTimes(1));
  await openLink('lumvane://install-config?name=my phone&key=secret');
  await vi.waitFor(() => expect(logged.filter((line) => line.includes('onAppLink'))).toHaveLength(2));
  await openLink('lumvane://other?url=https://site.test/b');
  await vi.waitFor(() => expect(logged.filter((line) => line.includes('onAppLink'))).toHaveLength(3));
  await openLink('lumvane://install-config?url=');
  await openLink('other://install-config/?url=https://site.test/c%0A');
  // Read from right to left, this looks like a page of example.com.
  await openLink('lumvane://install-config?url=http://%E2%80%AEmoc.elpmaxe@site.test/a');
  await vi.waitFor(() => expect(offered).toHaveBeenCalledTimes(3));
  expect(offered.mock.calls).toEqual([
    ['https://site.test/a?token=secret'],
    ['https://site.test/c'],
    ['http://%E2%80%AEmoc.elpmaxe@site.test/a'],
  ]);
  expect(logged.join()).not.toContain('secret');
  stop();
  stopLog();
});
