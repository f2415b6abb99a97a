/** A client's connection request, independent of the proxy protocol. */
import type { Socket } from 'node:net';

export interface Endpoint {
  /** A host name or IP address, lower case, without brackets. */
  host: string;
  port: number;
}

export interface ClientRequest extends Endpoint {
  kind: 'HTTP' | 'HTTPS' | 'SOCKS5';
  source: Endpoint;
  /** The local port that the client connected to. */
  inPort: number;
  /** The user name that the client sent, or an empty string. */
  user: string;
}

/** Connects to the target. Throws `Refused` if the connection is not allowed. */
export type Open = (request: ClientRequest) => Promise<Socket>;

/** The core rejects the connection by policy, as opposed to a network failure. */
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

/** Unwraps an IPv4-mapped address, which is how dual-stack sockets report IPv4 clients. */
const plainAddress = (address: string) => address.replace(/^::ffff:(?=\d+\.)/i, '');

/** Enough for any name that DNS allows. Matching a much longer one against the rules could take minutes. */
export const maxEndpointLength = 260;

/** Parses "host:port" and normalizes the host. Throws for anything else. */
export function readEndpoint(text: string): Endpoint {
  const port = Number(/:(\d{1,5})$/.exec(text)?.[1]);
  if (!(port > 0 && port < 65536) || text.length > maxEndpointLength || /[\s/?#@\\]/.test(text))
    throw new Error('Not an address with a port');
  const { hostname } = new URL(`http://${text}`);
  return { host: hostname.replace(/^\[|\]$|\.$/g, ''), port };
}

export const endpointText = ({ host, port }: Endpoint) =>
  host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
