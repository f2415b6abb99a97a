/** The proxy core's overhead: download throughput, and matching against a long rule list. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { clientsOf, serverOptions } from '../host/core/connections/inbound.ts';
import { dial } from '../host/core/connections/sockets.ts';
import { startTestCore } from '../testing/test-core.ts';
import { compare, type Figure } from './figure.ts';

export const coreFigures = async (): Promise<Figure[]> => [await downloadFigure(), await openingFigure()];

/**
 * The core's connections run in this thread, as do both ends. Between processes, the speed depends less on the core
 * than on the CPUs that the system chooses: the same code reached between a third and all of a direct download's.
 */
async function downloadFigure(): Promise<Figure> {
  const source = createServer(sendDownload);
  const proxy = createServer(
    serverOptions,
    clientsOf((target) => dial(target, { keepAlive: 0 })),
  );
  const [from, through] = [await portOf(source), await portOf(proxy)];
  const { direct, core } = await compare(9, {
    direct: () => drain(connect(from, '127.0.0.1')),
    core: async () => drain(await openBy(through, from)),
  });
  source.close();
  proxy.close();
  return {
    name: 'speed of a download through the core, against a direct one',
    value: direct / core,
    atLeast: 0.35,
  };
}

async function openingFigure(): Promise<Figure> {
  const core = await startTestCore();
  const target = createServer((socket) => socket.on('error', () => {}));
  const port = await portOf(target);
  const openMany = async (mode: string) => {
    await core.call('updateConfig', { mode });
    for (let i = 0; i < opened; i++) (await openBy(core.port, port)).destroy();
  };
  try {
    await core.init();
    await core.setUp(`log-level: error\nrules:\n${rules(10_000)}  - MATCH,DIRECT\n`);
    await core.call('startListener');
    const { withRules, without } = await compare(75, {
      withRules: () => openMany('rule'),
      without: () => openMany('direct'),
    });
    return {
      name: 'time to open a connection with 10,000 rules, against one without',
      value: withRules / without,
      bound: 1.5,
    };
  } finally {
    target.close();
    await core.stop();
  }
}

async function portOf(server: Server): Promise<number> {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
}

/** Connects to a local port through the proxy. */
async function openBy(proxy: number, port: number): Promise<Socket> {
  const socket = connect(proxy, '127.0.0.1');
  socket.write(`CONNECT 127.0.0.1:${port} HTTP/1.1\r\n\r\n`);
  await once(socket, 'data');
  return socket;
}

const opened = 25;
const size = 256 * 1024 * 1024;
const chunk = Buffer.alloc(256 * 1024);

/** Sends the whole download as soon as the client sends anything. */
function sendDownload(socket: Socket): void {
  let left = size;
  const send = () => {
    while (left > 0) {
      left -= chunk.length;
      if (!socket.write(chunk)) return void socket.once('drain', send);
    }
    socket.end();
  };
  socket.on('error', () => {});
  socket.once('data', send);
}

async function drain(socket: Socket): Promise<void> {
  socket.write('go');
  socket.resume();
  await once(socket, 'close');
}

/** Rule types in the proportions of real-world lists; none of the rules matches. */
function rules(count: number): string {
  const kinds = [
    ...Array<string>(7).fill('DOMAIN-SUFFIX,#.example.test'),
    'DOMAIN,www.#.test',
    'IP-CIDR6,2001:db8:#::/48,no-resolve',
    'DOMAIN-KEYWORD,word#',
  ];
  return Array.from({ length: count }, (_, i) => {
    const [type, payload = '', ...options] = kinds[i % kinds.length]!.split(',');
    return `  - ${[type, payload.replace('#', String(i % 10_000)), 'REJECT', ...options].join()}\n`;
  }).join('');
}
