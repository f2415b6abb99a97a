import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { newStore } from '../common/atoms.ts';
import { iconRecordsDao } from '../database/icon-records-dao.ts';
import { iconImageProvider } from './icon-image.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

test('an icon is downloaded once, recorded as used, and then read from disk', async () => {
  let downloads = 0;
  const server = createServer((_request, response) => {
    downloads++;
    response.end('<svg/>');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/a.svg`;
  for (const store of [newStore(), newStore()]) {
    const stop = store.sub(iconImageProvider(url), () => {});
    await vi.waitFor(() =>
      expect(store.get(iconImageProvider(url))).toBe(`data:image/svg+xml;base64,${btoa('<svg/>')}`),
    );
    await vi.waitFor(async () => expect(await iconRecordsDao.urlLike('a.svg')).toEqual([url]));
    stop();
  }
  expect(downloads).toBe(1);
  server.close();
});
