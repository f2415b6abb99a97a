/** The host's web server: serves the page with a secret token, and accepts WebSockets from that page only. */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import { encode } from '../bridge/codec.ts';
import {
  BridgeError,
  outdatedCode,
  replacedCode,
  type EventName,
  type Events,
  type HostFacts,
} from '../bridge/contract.ts';
import { serveConnection } from './connection.ts';
import { nullIfMissing } from './disk.ts';
import type { Handlers } from './handlers.ts';
import type { LastPage } from './last-page.ts';

export interface ServerOptions {
  port: number;
  /** The folder of the built page. */
  page: string;
  /** Additional origins that may connect, used by component tests. */
  origins: readonly string[];
  facts: Omit<HostFacts, 'token'>;
  handlers: Handlers;
  lastPage: LastPage;
  /** Additional HTTP handlers, by path. */
  routes: Readonly<Record<string, Route>>;
}
export type Route = (request: IncomingMessage, response: ServerResponse) => void | Promise<void>;

export interface Server {
  address: string;
  send<E extends EventName>(event: E, data: Events[E]): void;
  close(): Promise<void>;
}

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.json': 'application/json',
  '.txt': 'text/plain; charset=utf-8',
};

export async function startServer(options: ServerOptions): Promise<Server> {
  const { lastPage } = options;
  const token = randomBytes(24).toString('hex');
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 512 * 1024 * 1024 });
  let page: WebSocket | null = null;
  let address = '';

  const server = createServer((request, response) => {
    handleRequest(request, response).catch(() => {
      if (!response.headersSent) response.writeHead(400);
      response.end();
    });
  });

  async function handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Reject unexpected Host headers, including "localhost" (DNS rebinding).
    if (`http://${request.headers.host}` !== address)
      return refuse(response, 403, `The address is ${address}/`);
    const { pathname } = new URL(request.url ?? '', address);
    const route = Object.hasOwn(options.routes, pathname) ? options.routes[pathname] : undefined;
    if (route) return route(request, response);
    if (pathname === '/facts.json') return void response.end(JSON.stringify({ ...options.facts, token }));
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405, 'Not allowed');
    const name = pathname === '/' ? '/index.html' : decodeURIComponent(pathname);
    const file = name.includes('..') ? null : await nullIfMissing(readFile(join(options.page, name)));
    if (!file) return refuse(response, 404, 'Not found');
    const isPage = name.endsWith('.html');
    response.writeHead(200, {
      ...pageHeaders(address),
      ...(name === '/reader.html' && { 'Content-Security-Policy': readerPolicy }),
      // The reader has an opaque origin, so it needs CORS for the bundled fonts. They hold nothing private.
      ...(name.endsWith('.woff2') && { 'Access-Control-Allow-Origin': '*' }),
      'Content-Type': types[extname(name)] ?? 'application/octet-stream',
      'Cache-Control': name.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-store',
    });
    response.end(isPage ? withFacts(file.toString(), { ...options.facts, token }) : file);
  }

  server.on('upgrade', (request, socket: Duplex, head) => {
    socket.on('error', () => socket.destroy());
    if (!isOwnPage(request, address, options.origins, token)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (connection) => {
      // Only pages send this; workers do not subscribe to events.
      const fromPage = /&(?:seen=([\w.]+)|events)$/.exec(request.url ?? '');
      if (fromPage && !admitPage(connection, fromPage[1])) return;
      const isEarlier = fromPage !== null && fromPage[1] === undefined;
      serveConnection(connection, options.handlers, {
        before: isEarlier ? refuseChange : undefined,
        after() {
          lastPage.countChange();
          sendToPage({ seen: lastPage.seen });
        },
      });
    });
  });

  /**
   * Admits a page that this host has just served, or one that comes back and still shows the current data. One of an earlier
   * version cannot tell what it has seen. It may hold unsaved text, so it stays open, but can change nothing.
   */
  function admitPage(connection: WebSocket, seen: string | undefined): boolean {
    const isInUse = page?.readyState === connection.OPEN;
    if (seen === token) lastPage.begin();
    else if (seen === undefined ? isInUse : !lastPage.hasSeen(seen)) {
      turnAway(connection, isInUse ? replacedCode : outdatedCode);
      return false;
    }
    page?.close(replacedCode, 'Another page has taken over');
    page = connection;
    sendToPage({ seen: lastPage.seen });
    return true;
  }

  function sendToPage(message: object): void {
    if (page?.readyState === page?.OPEN) page?.send(encode(message));
  }

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    address,
    send: (event, data) => sendToPage({ event, data }),
    async close() {
      for (const connection of sockets.clients) connection.terminate();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

function refuseChange(): never {
  throw new BridgeError('failed', 'Lumvane was updated. Copy what you have not saved, and reload this page.');
}

function turnAway(connection: WebSocket, code: number): void {
  connection.on('error', () => {});
  connection.close(code);
}

function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' });
  response.end(text);
}

/** The page may run only its own code and connect only to this host, and cannot be framed. */
const pageHeaders = (address: string) => ({
  'Content-Security-Policy': [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "worker-src 'self' blob:",
    `connect-src 'self' ${address.replace('http', 'ws')} data: blob:`,
    "frame-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; '),
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Opener-Policy': 'same-origin',
});

/**
 * The tutorial reader shows untrusted HTML. It may load images and styles from anywhere, but its opaque
 * origin keeps it from the page and the host's token. Each tutorial adds a stricter policy that allows only
 * its own script.
 */
const readerPolicy = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline' http: https:",
  ...['img', 'font', 'media'].map((kind) => `${kind}-src http: https: data:`),
  "form-action 'none'",
  "base-uri 'none'",
  "frame-ancestors 'self'",
].join('; ');

const withFacts = (html: string, facts: HostFacts) =>
  html.replace(
    /(<script id="host-facts"[^>]*>)/,
    (tag) => tag + JSON.stringify(facts).replaceAll('<', '\\u003c'),
  );

function isOwnPage(
  request: IncomingMessage,
  address: string,
  origins: readonly string[],
  token: string,
): boolean {
  const { host, origin = '' } = request.headers;
  const shown = Buffer.from(/[?&]token=(\w*)/.exec(request.url ?? '')?.[1] ?? '');
  const expected = Buffer.from(token);
  return (
    `http://${host}` === address &&
    (origin === address || origins.includes(origin)) &&
    shown.length === expected.length &&
    timingSafeEqual(shown, expected)
  );
}
