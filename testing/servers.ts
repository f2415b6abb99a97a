/** Test servers on 127.0.0.1: sites and upstream proxies, plus requests through the core. */
import { randomInt } from 'node:crypto';
import { createSocket } from 'node:dgram';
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

/**
 * Picks a port below the ephemeral range, so that no server on port 0 gets it. The UDP port of the same number stays
 * bound until this process ends, which keeps concurrent tests from picking it while nothing listens on it.
 */
export async function freePort(): Promise<number> {
  const port = randomInt(10_000, 32_000);
  const reservation = createSocket('udp4').bind(port, '127.0.0.1').unref();
  const server = createServer();
  try {
    await once(reservation, 'listening');
    await once(server.listen(port, '127.0.0.1'), 'listening');
  } catch {
    reservation.close();
    return freePort();
  }
  await new Promise((resolve) => server.close(resolve));
  return port;
}

export const isListening = (port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });

export interface TestServer {
  port: number;
  /** The host names that were requested. */
  hosts: string[];
  /** Connections that are open now. */
  sockets: Set<Socket>;
  stop(): void;
}

async function start(server: Server, hosts: string[] = []): Promise<TestServer> {
  const sockets = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('error', () => {});
    socket.once('close', () => sockets.delete(socket));
  });
  return {
    port: await listening(server),
    hosts,
    sockets,
    stop() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}

/** Starts an HTTP server that records each Host header. */
export function startSite(listener: RequestListener): Promise<TestServer> {
  const hosts: string[] = [];
  const site = createWeb({ maxHeaderSize: 64 * 1024 }, (request, response) => {
    hosts.push(request.headers.host ?? '');
    listener(request, response);
  });
  return start(site, hosts);
}

/** Starts a SOCKS5 proxy that resolves every name to 127.0.0.1. */
export function startSocks5(): Promise<TestServer> {
  const hosts: string[] = [];
  const accept = clientsOf(async ({ host, port }) => {
    hosts.push(host);
    const remote = connect({ port, host: '127.0.0.1', allowHalfOpen: true });
    await once(remote, 'connect');
    return remote;
  });
  return start(createServer(serverOptions, accept), hosts);
}

/** Like `startSocks5`, but an HTTP proxy that requires `login`, optionally over TLS. */
export function startHttpProxy(login: string, isSecure = false): Promise<TestServer> {
  const hosts: string[] = [];
  const server = isSecure ? createSecureWeb({ cert, key }) : createWeb();
  server.on('connect', ({ url = '', headers }, client: Socket) => {
    const [host = '', port] = url.split(':');
    if (headers['proxy-authorization'] !== `Basic ${btoa(login)}`)
      return void client.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n');
    hosts.push(host);
    const remote = connect(Number(port), '127.0.0.1', () => client.write('HTTP/1.1 200 OK\r\n\r\n'));
    remote.on('error', () => client.destroy());
    remote.pipe(client).pipe(remote);
  });
  return start(server, hosts);
}

/** Fetches through the core, with CONNECT or SOCKS5. Returns "STATUS BODY". */
export async function fetchBy(
  protocol: 'http' | 'socks5',
  port: number,
  url: string,
  address = '127.0.0.1',
): Promise<string> {
  const proxy = `${protocol}://${address}:${port}`;
  const dispatcher =
    protocol === 'http' ? new ProxyAgent({ uri: proxy, proxyTunnel: true }) : new Socks5ProxyAgent(proxy);
  try {
    const response = await fetch(url, { dispatcher });
    return `${response.status} ${await response.text()}`;
  } finally {
    await dispatcher.destroy();
  }
}
