/** Measures the time to an HTTP response through a proxy. */
import type { Socket } from 'node:net';
import { secure } from './connections/outbound.ts';
import type { Endpoint } from './connections/request.ts';
import { readResponse } from './connections/site-response.ts';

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
      const responseTime = async () => {
        socket.write(
          `HEAD ${url.pathname}${url.search} HTTP/1.1\r\nHost: ${url.host}\r\nAccept: */*\r\n\r\n`,
        );
        await readResponse(socket, 'HEAD');
        return performance.now() - begin;
      };
      const first = await responseTime();
      if (!isUnified) return first;
      // A second request excludes the proxy's handshake cost, but some servers close the connection after the first.
      return responseTime().then(
        (second) => second - first,
        () => first,
      );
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
