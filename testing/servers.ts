/** A small internet on 127.0.0.1: sites, upstream proxies, and requests through the core. */
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer as createWeb, type RequestListener } from 'node:http';
import { createServer as createSecureWeb } from 'node:https';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { fetch, ProxyAgent, Socks5ProxyAgent } from 'undici';
import { certificate as cert, key } from './certificate.ts';
import { clientsOf, serverOptions } from '../host/core/connections/inbound.ts';

const listening = (server: Server) =>
  new Promise<number>((resolve) =>
    server.listen(0, '127.0.0.1', () => resolve((server.address() as AddressInfo).port)),
  );

/** Lies below the ports that the system hands out, so that no server of another test is given it before it is used. */
export async function freePort(): Promise<number> {
  const port = randomInt(10_000, 32_000);
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return freePort();
  }
  await new Promise((resolve) => server.close(resolve));
  return port;
}

export interface TestServer {
  port: number;
  /** The names that were asked for. */
  asked: string[];
  /** Connections that are open now. */
  sockets: Set<Socket>;
  stop(): void;
}

async function start(server: Server, asked: string[] = []): Promise<TestServer> {
  const sockets = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('error', () => {});
    socket.once('close', () => sockets.delete(socket));
  });
  return {
    port: await listening(server),
    asked,
    sockets,
    stop() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}

/** A site of the small internet. */
export function startSite(answer: RequestListener): Promise<TestServer> {
  const asked: string[] = [];
  const site = createWeb({ maxHeaderSize: 64 * 1024 }, (request, response) => {
    asked.push(request.headers.host ?? '');
    answer(request, response);
  });
  return start(site, asked);
}

/** A proxy that takes every name for this computer. */
export function startSocks5(): Promise<TestServer> {
  const asked: string[] = [];
  const accept = clientsOf(async ({ host, port }) => {
    asked.push(host);
    const remote = connect({ port, host: '127.0.0.1', allowHalfOpen: true });
    await once(remote, 'connect');
    return remote;
  });
  return start(createServer(serverOptions, accept), asked);
}

/** The same with HTTP, on request over TLS; it wants a login. */
export function startHttpProxy(login: string, isSecure = false): Promise<TestServer> {
  const asked: string[] = [];
  const server = isSecure ? createSecureWeb({ cert, key }) : createWeb();
  server.on('connect', ({ url = '', headers }, client: Socket) => {
    const [host = '', port] = url.split(':');
    if (headers['proxy-authorization'] !== `Basic ${btoa(login)}`)
      return void client.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n');
    asked.push(host);
    const remote = connect(Number(port), '127.0.0.1', () => client.write('HTTP/1.1 200 OK\r\n\r\n'));
    remote.on('error', () => client.destroy());
    remote.pipe(client).pipe(remote);
  });
  return start(server, asked);
}

/** Fetches by way of the core: as a tunnel, or with SOCKS5. Answers status and text. */
export async function fetchBy(
  way: 'http' | 'socks5',
  port: number,
  url: string,
  address = '127.0.0.1',
): Promise<string> {
  const proxy = `${way}://${address}:${port}`;
  const dispatcher =
    way === 'http' ? new ProxyAgent({ uri: proxy, proxyTunnel: true }) : new Socks5ProxyAgent(proxy);
  try {
    const answer = await fetch(url, { dispatcher });
    return `${answer.status} ${await answer.text()}`;
  } finally {
    await dispatcher.destroy();
  }
}
