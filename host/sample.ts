/**
 * A subscription for those who have none, and the two proxies that it names: with them everything can be tried at once
 * and without a network. The app knows nothing of it.
 */
import { lookup } from 'node:dns';
import { createServer, isIP, type AddressInfo, type Server } from 'node:net';
import { writeYaml } from '../values/yaml.ts';
import { isOwnComputer } from './core/address.ts';
import { clientsOf, serverOptions } from './core/inbound.ts';
import { Refused, type Open } from './core/request.ts';
import { dial } from './core/sockets.ts';
import type { Route } from './server.ts';

export const samplePath = '/sample-subscription';
const testPath = '/sample-answer';

export interface Sample {
  routes: Readonly<Record<string, Route>>;
  /** Opens the proxies beside the host's own port, so that a stored profile finds them again. */
  start(): Promise<void>;
  stop(): void;
}

export function sampleSubscription(address: () => string): Sample {
  const accept = clientsOf(openDirectly);
  const proxies = ['http', 'socks5'].map((type) => ({ type, server: createServer(serverOptions, accept) }));
  return {
    routes: {
      [samplePath](_request, response) {
        const [http, socks] = proxies.map(({ type, server }) => ({ type, port: portOf(server) }));
        response.writeHead(200, headers());
        response.end(writeYaml(profile([http!, socks!], address() + testPath)));
      },
      [testPath]: (_request, response) => void response.writeHead(204).end(),
    },
    async start() {
      const own = Number(new URL(address()).port);
      for (const [i, { server }] of proxies.entries())
        await listen(server, own + i + 1).catch(() => listen(server, 0));
    },
    stop() {
      for (const { server } of proxies) server.close();
    },
  };
}

/** A name that was made to point here does not reach what this computer offers only to itself. */
const openDirectly: Open = async (request) => {
  const socket = await dial(request, { lookup, keepAlive: 0 });
  if (isIP(request.host) || !isOwnComputer(socket.remoteAddress ?? '')) return socket;
  socket.destroy();
  throw new Refused('This name leads to this computer');
};

const listen = (server: Server, port: number) =>
  new Promise<void>((resolve, reject) => {
    // It stays, because an error without a listener would end the host.
    server.on('error', reject);
    server.listen({ port, host: '127.0.0.1' }, resolve);
  });

const portOf = (server: Server) => (server.address() as AddressInfo).port;

const gigabyte = 1024 ** 3;

function headers(): Record<string, string> {
  const inAYear = Math.round(Date.now() / 1000) + 365 * 24 * 3600;
  return {
    'Content-Type': 'text/yaml; charset=utf-8',
    'Content-Disposition': "attachment; filename*=UTF-8''Sample",
    'Subscription-Userinfo': `upload=${gigabyte}; download=${7 * gigabyte}; total=${100 * gigabyte}; expire=${inAYear}`,
  };
}

function profile(proxies: readonly { type: string; port: number }[], testUrl: string) {
  const names = ['Sample HTTP', 'Sample SOCKS5'];
  const tested = { proxies: names, url: testUrl, interval: 300 };
  return {
    proxies: proxies.map((proxy, i) => ({ name: names[i], server: '127.0.0.1', ...proxy })),
    'proxy-groups': [
      { name: 'Proxy', type: 'select', proxies: ['Fastest', 'First available', ...names], url: testUrl },
      { name: 'Fastest', type: 'url-test', ...tested },
      { name: 'First available', type: 'fallback', ...tested },
      { name: 'News', type: 'select', proxies: ['Proxy', ...names, 'DIRECT'], url: testUrl },
    ],
    rules: [
      'DOMAIN-SUFFIX,example.org,News',
      'DOMAIN-KEYWORD,news,News',
      'DOMAIN,ads.example.com,REJECT',
      'GEOIP,LAN,DIRECT,no-resolve',
      'MATCH,Proxy',
    ],
  };
}
