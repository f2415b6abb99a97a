/**
 * A subscription for those who have none, and the two proxies that it names: with them everything can be tried at once
 * and without a network. The app knows nothing of it.
 */
import { lookup } from 'node:dns';
import { createServer as createSite } from 'node:http';
import { createServer, isIP, type AddressInfo, type Server } from 'node:net';
import { writeYaml } from '../values/yaml.ts';
import { isOwnComputer } from './core/address.ts';
import { clientsOf, serverOptions } from './core/connections/inbound.ts';
import { Refused, type Open } from './core/connections/request.ts';
import { dial } from './core/connections/sockets.ts';

const profilePath = '/subscription';
const testPath = '/test';

export interface Sample {
  /** Address of the subscription. */
  address: string;
  stop(): void;
}

/** Takes the ports behind the given one, so that a stored profile finds everything again after a restart. */
export async function startSample(hostPort: number): Promise<Sample> {
  const accept = clientsOf(openDirectly);
  const [http, socks] = [createServer(serverOptions, accept), createServer(serverOptions, accept)];
  const site = createSite((request, response) => {
    // Whoever came by another name was led here by a site of strangers.
    if (`http://${request.headers.host}` !== address) response.writeHead(403).end();
    else if (request.url === testPath) response.writeHead(204).end();
    else if (request.url !== profilePath) response.writeHead(404).end();
    else
      response
        .writeHead(200, headers())
        .end(writeYaml(profile(portOf(http), portOf(socks), address + testPath)));
  });
  const servers = [site, http, socks];
  for (const [i, server] of servers.entries())
    await listen(server, hostPort + i + 1).catch(() => listen(server, 0));
  const address = `http://127.0.0.1:${portOf(site)}`;
  return {
    address: address + profilePath,
    stop() {
      for (const server of servers) server.close();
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

function profile(httpPort: number, socksPort: number, testUrl: string) {
  const proxies = [
    { type: 'http', port: httpPort },
    { type: 'socks5', port: socksPort },
  ];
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
