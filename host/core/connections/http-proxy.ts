/** The HTTP side of the core's port: tunnels (CONNECT) and plain requests. */
import {
  createServer,
  request as send,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { Socket } from 'node:net';
import { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { readEndpoint, requestFrom, type Open } from './request.ts';
import { maxHeaderSize, readResponse } from './site-response.ts';
import { join } from './sockets.ts';

/** The returned server does not listen; pass it sockets by emitting "connection". */
export function httpProxy(open: Open, timeout: number): Server {
  const server = createServer(
    { maxHeaderSize },
    (request, response) => void forward(request, response, open),
  );
  server.timeout = timeout;
  server.on('connect', (request, client: Socket, head) => void tunnel(request, client, head, open));
  return server;
}

async function tunnel(request: IncomingMessage, client: Socket, head: Buffer, open: Open): Promise<void> {
  client.setTimeout(0);
  try {
    const target = readEndpoint(request.url ?? '');
    const remote = await open(requestFrom(client, target, 'HTTPS', userOf(request)));
    client.write('HTTP/1.1 200 Connection established\r\n\r\n');
    if (head.length > 0) client.unshift(head);
    join(client, remote);
  } catch (error) {
    const text = `${(error as Error).message}\n`;
    client.write(
      `HTTP/1.1 502 Bad Gateway\r\nConnection: close\r\nContent-Length: ${Buffer.byteLength(text)}\r\n\r\n${text}`,
    );
    client.destroySoon();
  }
}

/** Forwards one plain HTTP request over its own connection. */
async function forward(request: IncomingMessage, response: ServerResponse, open: Open): Promise<void> {
  const [, host = '', path = ''] = /^http:\/\/([^/?#]+)(.*)$/i.exec(request.url ?? '') ?? [];
  const refuse = (status: number, text: string) => {
    if (response.headersSent) return;
    const headers = { 'Content-Type': 'text/plain; charset=utf-8', Connection: 'close' };
    response.writeHead(status, headers);
    response.end(`${text}\n`);
  };
  if (!host) return refuse(400, 'This is a proxy: requests need an absolute http:// URL');
  const client = request.socket;
  client.setTimeout(0);
  let site: Socket | undefined;
  try {
    const target = readEndpoint(/:\d+$/.test(host) ? host : `${host}:80`);
    site = await open(requestFrom(client, target, 'HTTP', userOf(request)));
    response.once('close', () => site?.destroy());
    if (client.destroyed) site.destroy();
    sendRequest(request, path.startsWith('/') ? path : `/${path}`, site);
    const { status, reason, headers, body } = await readResponse(site, request.method);
    response.sendDate = false;
    response.writeHead(status, reason, withoutHopByHop(headers, responseHopByHop));
    // Send the headers now, since an event stream may begin much later. `flushHeaders` would encode them as UTF-8.
    response.write('', 'latin1');
    await pipeline(body, response);
  } catch (error) {
    site?.destroy();
    refuse(502, (error as Error).message);
  }
}

/** Node's client only writes the request. Its parser would reject responses that browsers show. */
function sendRequest(request: IncomingMessage, path: string, site: Socket): void {
  const connection = new Duplex({
    read() {},
    write: (chunk, encoding, done) => void site.write(chunk, encoding, done),
  });
  site.once('close', () => connection.destroy());
  const onward = send({
    method: request.method ?? 'GET',
    path,
    headers: withoutHopByHop(request.rawHeaders, requestHopByHop),
    createConnection: () => connection,
  });
  // If the request cannot be sent, reading the response fails, too.
  onward.on('error', () => {});
  request.pipe(onward);
}

/** Hop-by-hop headers, which must not be forwarded. */
const hopByHop = ['connection', 'keep-alive', 'proxy-connection', 'trailer', 'upgrade'];
const requestHopByHop = [...hopByHop, 'proxy-authorization', 'expect', 'te'];
const responseHopByHop = [...hopByHop, 'proxy-authenticate'];

/** Kept even when `Connection` names them: without its length, a body would be read as the next request. */
const essential = new Set(['host', 'content-length', 'transfer-encoding']);

function withoutHopByHop(headers: readonly string[], always: readonly string[]): string[] {
  const pairs = Array.from({ length: headers.length / 2 }, (_, i) => headers.slice(2 * i, 2 * i + 2));
  const own = new Set(always);
  // Tens of thousands of names would keep the core busy.
  for (const [name, value] of pairs)
    if (/^connection$/i.test(name!))
      for (const each of value!.toLowerCase().split(',', 99)) own.add(each.trim());
  for (const name of essential) own.delete(name);
  return pairs.filter(([name]) => !own.has(name!.toLowerCase())).flat();
}

function userOf({ headers }: IncomingMessage): string {
  const [, login = ''] = /^basic\s+(\S+)/i.exec(headers['proxy-authorization'] ?? '') ?? [];
  return Buffer.from(login, 'base64').toString().split(':')[0] ?? '';
}
