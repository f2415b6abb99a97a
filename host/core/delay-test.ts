/** Measures the time to an HTTP response through a proxy. */
import type { Socket } from 'node:net';
import { secure } from './connections/outbound.ts';
import type { Endpoint } from './connections/request.ts';

/** Returns the delay in milliseconds (at least 1), or -1 on failure or timeout. */
export async function measureDelay(
  address: string,
  connect: (target: Endpoint) => Promise<Socket>,
  { timeout, isUnified }: { timeout: number; isUnified: boolean },
): Promise<number> {
  let timer: NodeJS.Timeout | undefined;
  let opening: Promise<Socket> | undefined;
  try {
    const url = new URL(address);
    const isSecure = url.protocol === 'https:';
    const host = url.hostname.replace(/^\[|\]$/g, '');
    const begin = performance.now();
    opening = connect({ host, port: Number(url.port) || (isSecure ? 443 : 80) });
    const inTime = new Promise<never>((_, reject) => (timer = setTimeout(reject, timeout)));
    const measured = async (raw: Promise<Socket>) => {
      const socket = isSecure ? await secure(await raw, host) : await raw;
      await sendHead(socket, url);
      const whole = performance.now() - begin;
      return isUnified ? await measureSecondRequest(socket, url, whole) : whole;
    };
    return Math.max(1, Math.round(await Promise.race([inTime, measured(opening)])));
  } catch {
    return -1;
  } finally {
    clearTimeout(timer);
    void opening?.then(
      (socket) => socket.destroy(),
      () => {},
    );
  }
}

/** Times a second request on the same connection, which excludes the proxy's handshake cost. */
async function measureSecondRequest(socket: Socket, url: URL, whole: number): Promise<number> {
  const begin = performance.now();
  try {
    await sendHead(socket, url);
    return performance.now() - begin;
  } catch {
    return whole;
  }
}

function sendHead(socket: Socket, { host, pathname, search }: URL): Promise<void> {
  return new Promise((resolve, reject) => {
    let response = '';
    const read = (data: Buffer) => {
      response += data.toString('latin1');
      if (!response.includes('\r\n\r\n') && response.length < 65_536) return;
      socket.off('data', read);
      if (response.startsWith('HTTP/')) resolve();
      else reject(new Error('Not a web server'));
    };
    socket.on('data', read);
    socket.once('close', () => reject(new Error('The connection was closed')));
    socket.write(`HEAD ${pathname}${search} HTTP/1.1\r\nHost: ${host}\r\nAccept: */*\r\n\r\n`);
  });
}
