/** Opens a TCP connection to whichever address of a name responds first. */
import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import { connect, type Socket, type TcpNetConnectOpts } from 'node:net';

interface Options extends Omit<TcpNetConnectOpts, 'lookup'> {
  host: string;
  lookUp?: ((name: string) => Promise<readonly LookupAddress[]>) | undefined;
  /** In milliseconds, including the lookup; 0 disables it. */
  timeout: number;
}

/**
 * After this the next address is tried, too, in milliseconds. Node's own `connect` would also give up the earlier one, and
 * so never reach a distant server.
 */
const headStart = 250;

/**
 * After a server has refused the connection, its IPv6 addresses get this long, in milliseconds: some networks swallow
 * everything that is sent there. A lost packet is sent again after one second.
 */
const lastChance = 1500;

/** IPv4 goes first, because many homes have IPv6 addresses with which they reach nobody. */
export const systemLookUp = (name: string, family = 0): Promise<LookupAddress[]> =>
  lookup(name, { all: true, order: 'ipv4first', family });

export function openSocket({ lookUp = systemLookUp, timeout, ...options }: Options): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const addresses: LookupAddress[] = [];
    const trying = new Map<Socket, LookupAddress>();
    let firstError: Error | undefined;
    let nextTry: NodeJS.Timeout | undefined;
    let lastTry: NodeJS.Timeout | undefined;
    let isOver = false;
    const end = () => {
      isOver = true;
      clearTimeout(limit);
      clearTimeout(nextTry);
      clearTimeout(lastTry);
      for (const socket of trying.keys()) socket.destroy();
    };
    const fail = (error: Error) => {
      end();
      reject(error);
    };
    const tryNext = () => {
      clearTimeout(nextTry);
      const next = addresses.shift();
      if (!next || isOver) return;
      const socket = connect({ ...options, host: next.address });
      trying.set(socket, next);
      socket.once('connect', () => {
        trying.delete(socket);
        end();
        resolve(socket);
      });
      // Never removed: an error without a listener would crash the process.
      socket.on('error', (error) => {
        firstError ??= error;
        trying.delete(socket);
        if (addresses.length === 0 && trying.size === 0) return fail(firstError);
        const isOnlyIPv6Left = [...trying.values(), ...addresses].every(({ family }) => family === 6);
        if ((error as NodeJS.ErrnoException).code === 'ECONNREFUSED' && isOnlyIPv6Left)
          lastTry ??= setTimeout(fail, lastChance, error);
        tryNext();
      });
      if (addresses.length > 0) nextTry = setTimeout(tryNext, headStart);
    };
    const giveUp = () => fail(new Error(`No response from ${options.host}`));
    const limit = timeout > 0 ? setTimeout(giveUp, timeout) : undefined;
    lookUp(options.host)
      .then((found) => {
        addresses.push(...found);
        tryNext();
      })
      .catch(fail);
  });
}
