/** The HTTP side of the core's port: tunnels (CONNECT) and plain requests. */
import {
  createServer,
  request as send,
  STATUS_CODES,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { readEndpoint, requestFrom, type Open } from './request.ts';
import { join } from './sockets.ts';

/** In bytes. Node's own 16 KB is less than the cookies of some sites. */
const maxHeaderSize = 256 * 1024;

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
    // The message must be given: a failed `writeHead` may have left an invalid one.
    response.writeHead(status, STATUS_CODES[status]!, headers);
    response.end(`${text}\n`);
  };
  if (!host) return refuse(400, 'This is a proxy: requests need an absolute http:// URL');
  const client = request.socket;
  client.setTimeout(0);
  try {
    const target = readEndpoint(/:\d+$/.test(host) ? host : `${host}:80`);
    const remote = await open(requestFrom(client, target, 'HTTP', userOf(request)));
    const onward = send({
      method: request.method ?? 'GET',
      path: path.startsWith('/') ? path : `/${path}`,
      headers: withoutHopByHop(request, requestHopByHop),
      maxHeaderSize,
      createConnection: () => remote,
    });
    response.once('close', () => remote.destroy());
    onward.on('error', (error) => refuse(502, error.message));
    onward.once('close', () => refuse(502, 'The server sent no response'));
    onward.once('response', (upstream) => {
      const { statusCode = 0, statusMessage = '' } = upstream;
      response.sendDate = false;
      try {
        response.writeHead(statusCode, statusMessage, withoutHopByHop(upstream, responseHopByHop));
      } catch {
        // Node accepts some headers from a server that it refuses to pass on.
        return refuse(502, 'The server sent an invalid response');
      }
      pipeline(upstream, response, () => {});
    });
    if (client.destroyed) remote.destroy();
    request.pipe(onward);
  } catch (error) {
    refuse(502, (error as Error).message);
  }
}

/** Hop-by-hop headers, which must not be forwarded. */
const hopByHop = ['connection', 'keep-alive', 'proxy-connection', 'trailer', 'upgrade'];
const requestHopByHop = [...hopByHop, 'proxy-authorization', 'expect', 'te'];
const responseHopByHop = [...hopByHop, 'proxy-authenticate', 'transfer-encoding'];

/** Kept even when `Connection` names them: without its length, a body would be read as the next request. */
const essential = new Set(['host', 'content-length', 'transfer-encoding']);

function withoutHopByHop({ headers, rawHeaders }: IncomingMessage, always: readonly string[]): string[] {
  const named =
    headers.connection
      ?.toLowerCase()
      .split(',')
      .map((name) => name.trim()) ?? [];
  const own = new Set([...always, ...named.filter((name) => !essential.has(name))]);
  const kept: string[] = [];
  for (let i = 0; i < rawHeaders.length; i += 2)
    if (!own.has(rawHeaders[i]!.toLowerCase())) kept.push(rawHeaders[i]!, rawHeaders[i + 1]!);
  return kept;
}

function userOf({ headers }: IncomingMessage): string {
  const [, login = ''] = /^basic\s+(\S+)/i.exec(headers['proxy-authorization'] ?? '') ?? [];
  return Buffer.from(login, 'base64').toString().split(':')[0] ?? '';
}
