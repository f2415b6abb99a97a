/** Measures how long a proxy takes to bring a web server's answer. */
import type { Socket } from 'node:net';
import { secure } from './connections/outbound.ts';
import type { Endpoint } from './connections/request.ts';

/** Answers milliseconds, at least 1; -1 when no answer came in time. */
export async function measureDelay(
  address: string,
  connect: (target: Endpoint) => Promise<Socket>,
  { timeout, isUnified }: { timeout: number; isUnified: boolean },
): Promise<number> {
  let late: NodeJS.Timeout | undefined;
  let opening: Promise<Socket> | undefined;
  try {
    const url = new URL(address);
    const isSecure = url.protocol === 'https:';
    const host = url.hostname.replace(/^\[|\]$/g, '');
    const begin = performance.now();
    opening = connect({ host, port: Number(url.port) || (isSecure ? 443 : 80) });
    const inTime = new Promise<never>((_, reject) => (late = setTimeout(reject, timeout)));
    const measured = async (raw: Promise<Socket>) => {
      const socket = isSecure ? await secure(await raw, host) : await raw;
      await ask(socket, url);
      const whole = performance.now() - begin;
      return isUnified ? await again(socket, url, whole) : whole;
    };
    return Math.max(1, Math.round(await Promise.race([inTime, measured(opening)])));
  } catch {
    return -1;
  } finally {
    clearTimeout(late);
    void opening?.then(
      (socket) => socket.destroy(),
      () => {},
    );
  }
}

/** The second answer on a connection takes equally long for every kind of proxy. */
async function again(socket: Socket, url: URL, whole: number): Promise<number> {
  const begin = performance.now();
  try {
    await ask(socket, url);
    return performance.now() - begin;
  } catch {
    return whole;
  }
}

function ask(socket: Socket, { host, pathname, search }: URL): Promise<void> {
  return new Promise((resolve, reject) => {
    let answer = '';
    const read = (data: Buffer) => {
      answer += data.toString('latin1');
      if (!answer.includes('\r\n\r\n') && answer.length < 65_536) return;
      socket.off('data', read);
      if (answer.startsWith('HTTP/')) resolve();
      else reject(new Error('Not a web server'));
    };
    socket.on('data', read);
    socket.once('close', () => reject(new Error('The connection was closed')));
    socket.write(`HEAD ${pathname}${search} HTTP/1.1\r\nHost: ${host}\r\nAccept: */*\r\n\r\n`);
  });
}
