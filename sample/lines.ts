/** The provider's two lines: real proxies on 127.0.0.1 that carry traffic, and a test site behind each. */
import { createServer as createSite } from 'node:http';
import { createServer, isIP } from 'node:net';
import { isOwnComputer } from '../host/core/address.ts';
import { clientsOf, serverOptions } from '../host/core/connections/inbound.ts';
import { Refused, type Open } from '../host/core/connections/request.ts';
import { dial } from '../host/core/connections/sockets.ts';
import { listenNear } from './listen.ts';

/** Only the lines know this name, so a response proves that the request went through one. It needs no internet. */
const testHost = 'sample.test';
/** Responds with the name of the line that carried the request. */
export const testSiteUrl = `http://${testHost}/`;
export const delayTestUrl = `${testSiteUrl}generate_204`;

/** In milliseconds. A line on this computer would otherwise show a delay of 0. */
const simulatedDelays = { http: 40, socks5: 90 };

export interface Line {
  name: string;
  type: 'http' | 'socks5';
  port: number;
  stop(): void;
}

/** Starts an HTTP and a SOCKS5 line on `firstPort` and the port after it; 0 takes any free ports. */
export const startLines = ([http, socks]: readonly [string, string], firstPort = 0): Promise<Line[]> =>
  Promise.all([startLine(http, 'http', firstPort), startLine(socks, 'socks5', firstPort && firstPort + 1)]);

async function startLine(name: string, type: Line['type'], port: number): Promise<Line> {
  const site = createSite((request, response) => {
    if (request.url === new URL(delayTestUrl).pathname)
      return void setTimeout(() => response.writeHead(204).end(), simulatedDelays[type]);
    response.writeHead(200, { 'Content-Type': 'text/plain; charset=utf-8' });
    response.end(`This request left by ${name}\n`);
  });
  const sitePort = await listenNear(site, 0);
  const open: Open = (request) =>
    openDirectly(request.host === testHost ? { ...request, host: '127.0.0.1', port: sitePort } : request);
  const proxy = createServer(serverOptions, clientsOf(open));
  return {
    name,
    type,
    port: await listenNear(proxy, port),
    stop() {
      proxy.close();
      site.close();
    },
  };
}

/** Rejects names that resolve to this computer (DNS rebinding). */
const openDirectly: Open = async (request) => {
  const socket = await dial(request, { keepAlive: 0 });
  if (isIP(request.host) || !isOwnComputer(socket.remoteAddress ?? '')) return socket;
  socket.destroy();
  throw new Refused('This name resolves to this computer');
};

/** The lines as the `proxies` of a profile. */
export const proxiesOf = (lines: readonly Line[]) =>
  lines.map(({ name, type, port }) => ({ name, server: '127.0.0.1', type, port }));

/** The usual three groups of a profile: the user's choice, the fastest line, and the first line that works. */
export function groupsOf(
  lines: readonly Line[],
  { select, fastest, fallback }: Record<'select' | 'fastest' | 'fallback', string>,
) {
  const names = lines.map(({ name }) => name);
  const tested = { proxies: names, url: delayTestUrl, interval: 300 };
  return [
    { name: select, type: 'select', proxies: [fastest, fallback, ...names], url: delayTestUrl },
    { name: fastest, type: 'url-test', ...tested },
    { name: fallback, type: 'fallback', ...tested },
  ];
}
