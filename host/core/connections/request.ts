/** What a client asks the core for, however it asks. */
import type { Socket } from 'node:net';

export interface Endpoint {
  /** A name or an address, lower case, without brackets. */
  host: string;
  port: number;
}

export interface ClientRequest extends Endpoint {
  kind: 'HTTP' | 'HTTPS' | 'SOCKS5';
  source: Endpoint;
  /** The port at which the client came in. */
  inPort: number;
  /** The user name that the client gave, or nothing. */
  user: string;
}

/** Opens the way to the target; throws `Refused` when it must not be gone. */
export type Open = (request: ClientRequest) => Promise<Socket>;

/** The core does not want to connect, as opposed to not being able to. */
export class Refused extends Error {}

export function requestFrom(
  client: Socket,
  target: Endpoint,
  kind: ClientRequest['kind'],
  user: string,
): ClientRequest {
  const source = { host: plainAddress(client.remoteAddress ?? ''), port: client.remotePort ?? 0 };
  return { ...target, kind, source, inPort: client.localPort ?? 0, user };
}

/** An IPv4 address that arrived at an IPv6 port is written in IPv6. */
const plainAddress = (address: string) => address.replace(/^::ffff:(?=\d+\.)/i, '');

/** Reads "host:port", and gives the host its one usual form; throws for anything else. */
export function readEndpoint(text: string): Endpoint {
  const port = Number(/:(\d{1,5})$/.exec(text)?.[1]);
  if (!(port > 0 && port < 65536) || /[\s/?#@\\]/.test(text)) throw new Error('Not an address with a port');
  const { hostname } = new URL(`http://${text}`);
  return { host: hostname.replace(/^\[|\]$|\.$/g, ''), port };
}

export const endpointText = ({ host, port }: Endpoint) =>
  host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
