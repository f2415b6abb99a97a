/** How often the app waits for a distant panel. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { brandOf } from '../sample/provider.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { startPanel } from '../testing/panel/start-panel.ts';
import { startHost } from '../testing/start-host.ts';
import type { Figure } from './figure.ts';

/** In milliseconds. Long enough that the computer's own work hardly counts. */
const roundTrip = 800;

export async function distanceFigures(): Promise<Figure[]> {
  const panel = await startPanel();
  const port = Number(new URL(panel.url).port);
  const relay = createServer((client) => carry(client, port));
  await once(relay.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(relay.address() as AddressInfo).port}`;
  const host = await startHost({ brand: brandOf({ ...panel, url }) });
  panel.url = url;
  try {
    const page = await openPage(host.address);
    await page.getByRole('button', { name: '同意并开始' }).click();
    await page.getByRole('button', { name: '登录解锁全部功能' }).click();
    await page.getByLabel('邮箱账号').fill('anna@example.com');
    await page.getByLabel('密码', { exact: true }).fill('password');
    // People type for longer than a connection is kept.
    await sleep(5000);
    const start = performance.now();
    await page.keyboard.press('Enter');
    await page.getByText('当前分组：').waitFor();
    const value = (performance.now() - start) / roundTrip;
    return [{ name: 'round trips to the panel from a sign-in until the lines are shown', value, bound: 8 }];
  } finally {
    await closeBrowser();
    await Promise.all([host.stop(), panel.stop()]);
    relay.close();
  }
}

/** Delays everything by half a round trip, after two whole ones for the handshakes of TCP and TLS. */
function carry(client: Socket, port: number): void {
  const panel = connect(port, '127.0.0.1');
  client.pause();
  setTimeout(() => client.resume(), 2 * roundTrip);
  for (const [from, to] of [
    [client, panel],
    [panel, client],
  ] as const) {
    from.on('data', (data) => void setTimeout(() => to.write(data), roundTrip / 2));
    from.on('end', () => void setTimeout(() => to.end(), roundTrip / 2));
    from.on('error', () => to.destroy());
  }
}
