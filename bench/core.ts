/** The proxy core's overhead: download throughput, and matching against a long rule list. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { startTestCore } from '../testing/test-core.ts';
import { compare, type Figure } from './figure.ts';

export async function coreFigures(): Promise<Figure[]> {
  const core = await startTestCore();
  const source = createServer(sendDownload).listen(0, '127.0.0.1');
  await once(source, 'listening');
  const { port } = source.address() as AddressInfo;
  /** Connects to the source through the core. */
  const open = async () => {
    const socket = connect(core.port, '127.0.0.1');
    socket.write(`CONNECT 127.0.0.1:${port} HTTP/1.1\r\n\r\n`);
    await once(socket, 'data');
    return socket;
  };
  const openMany = async (mode: string) => {
    await core.call('updateConfig', { mode });
    for (let i = 0; i < opened; i++) (await open()).destroy();
  };
  try {
    await core.init();
    await core.setUp(`log-level: error\nrules:\n${rules(10_000)}  - MATCH,DIRECT\n`);
    await core.call('startListener');
    const download = await compare(9, {
      direct: () => drain(connect(port, '127.0.0.1')),
      core: async () => drain(await open()),
    });
    const opening = await compare(15, {
      withRules: () => openMany('rule'),
      without: () => openMany('direct'),
    });
    return [
      {
        name: 'speed of a download through the core, against a direct one',
        value: download.direct / download.core,
        atLeast: 0.45,
      },
      {
        name: 'milliseconds that 10,000 rules add to opening a connection',
        value: (opening.withRules - opening.without) / opened,
        bound: 0.2,
      },
    ];
  } finally {
    source.close();
    await core.stop();
  }
}

const opened = 100;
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
