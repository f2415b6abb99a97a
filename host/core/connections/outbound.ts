/** Outbound connections: direct, or through an HTTP or SOCKS5 proxy. */
import { request as send } from 'node:http';
import { isIP, type Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';
import { anyBool, anyInt, anyText } from '../../../values/profile-fields.ts';
import { record, type Of } from '../../../values/record.ts';
import type { ProxyEntry } from '../config.ts';
import { endpointText, Refused, type Endpoint } from './request.ts';
import { dial, connectTimeout, type Network } from './sockets.ts';
import { askSocks5 } from './socks5.ts';

const Upstream = record(
  'Upstream',
  {
    server: anyText,
    port: anyInt,
    username: anyText.or(''),
    password: anyText.or(''),
    tls: anyBool.or(false),
    sni: anyText.or(null),
    skipCertVerify: anyBool.or(false),
  },
  (field) => (field === 'skipCertVerify' ? 'skip-cert-verify' : field),
);
type Upstream = Of<typeof Upstream>;

const supportedTypes = ['direct', 'reject', 'http', 'socks5'];

/** Why this core can never connect through the proxy; null if it can. */
export function whyUnusable({ type, options }: ProxyEntry): string | null {
  if (type === 'missing') return 'There is no proxy for this request: select another one';
  // Without its first hop, the proxy would see where the user is.
  if ((options['dialer-proxy'] || 'DIRECT') !== 'DIRECT')
    return '"dialer-proxy" is not supported by this core';
  return supportedTypes.includes(type) ? null : `outbound type "${type}" is not supported by this core`;
}

/** Connects to the target through the proxy. */
export async function connectThrough(proxy: ProxyEntry, target: Endpoint, network: Network): Promise<Socket> {
  const problem = whyUnusable(proxy);
  // `Refused` tells the router that policy or configuration stopped the request, so it does not
  // suspect the proxy.
  if (problem) throw new Refused(problem);
  if (proxy.type === 'direct') return dial(target, network);
  if (proxy.type === 'reject') throw new Refused('Refused by rule');
  const upstream = Upstream.read(proxy.options);
  const socket = await dial({ host: upstream.server, port: upstream.port }, network);
  // `dial` is over by now, so this limit covers the TLS and proxy handshakes together. It must be
  // cleared on success, or it would cut a connection already in use.
  const timer = setTimeout(
    () => socket.destroy(new Error(`${proxy.name} is not responding`)),
    connectTimeout,
  );
  try {
    const stream = upstream.tls ? await encrypt(socket, upstream) : socket;
    // Without `await`, a rejection would bypass the `catch`, and `finally` would stop the timer
    // before the proxy has answered.
    if (proxy.type === 'http') return await askHttp(stream, target, upstream);
    const { username, password } = upstream;
    await askSocks5(stream, target, username ? { username, password } : null);
    return stream;
  } catch (error) {
    // The remembered address may be wrong, so the next attempt has to look the name up again.
    network.forget?.(upstream.server);
    socket.destroy();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

function encrypt(socket: Socket, { server, sni, skipCertVerify }: Upstream): Promise<Socket> {
  return secure(socket, sni ?? server, !skipCertVerify);
}

/** Upgrades an established connection to TLS. */
export function secure(socket: Socket, name: string, isChecked = true): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const secured = connectTls({
      socket,
      host: name,
      ...(!isIP(name) && { servername: name }),
      rejectUnauthorized: isChecked,
    });
    secured.once('secureConnect', () => resolve(secured));
    secured.once('close', () => reject(new Error('The connection was closed')));
    // Stays attached after success: a later error then rejects a settled promise, which does
    // nothing, instead of being uncaught for want of a listener.
    secured.on('error', reject);
  });
}

function askHttp(socket: Socket, target: Endpoint, { username, password }: Upstream): Promise<Socket> {
  // An IPv6 target gets brackets: host `2001:db8::1` and port 443 become `[2001:db8::1]:443`.
  const path = endpointText(target);
  const login = Buffer.from(`${username}:${password}`).toString('base64');
  return new Promise((resolve, reject) => {
    const ask = send({
      method: 'CONNECT',
      path,
      headers: { Host: path, ...(username && { 'Proxy-Authorization': `Basic ${login}` }) },
      createConnection: () => socket,
    });
    // For a CONNECT request, Node emits this event whatever the final status, so a refusal such as
    // 407 arrives here, too.
    ask.once('connect', ({ statusCode }, _socket, head: Buffer) => {
      if (statusCode !== 200) return reject(new Error(`The proxy responded with status ${statusCode}`));
      // Bytes that came along with the response header already belong to the target's stream. They
      // go back before the promise resolves, so the next reader gets them first.
      if (head.length > 0) socket.unshift(head);
      resolve(socket);
    });
    ask.once('response', ({ statusCode }) =>
      reject(new Error(`The proxy responded with status ${statusCode}`)),
    );
    ask.once('error', reject);
    ask.end();
  });
}
