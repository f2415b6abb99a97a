import type { AddressInfo, Server } from 'node:net';

/** Listens on 127.0.0.1, on any free port if the preferred one is taken. Returns the port. */
export async function listenNear(server: Server, preferredPort: number): Promise<number> {
  await listen(server, preferredPort).catch(() => listen(server, 0));
  return (server.address() as AddressInfo).port;
}

const listen = (server: Server, port: number) =>
  new Promise<void>((resolve, reject) => {
    // Never removed: an error without a listener would end the process.
    server.on('error', reject);
    server.listen({ port, host: '127.0.0.1' }, resolve);
  });
