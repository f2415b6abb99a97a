/** What the proxy core costs: a download by way of it, and a long list of rules. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { startTestCore } from '../testing/test-core.ts';
import { compare, type Figure } from './figure.ts';

export async function coreFigures(): Promise<Figure[]> {
  const core = await startTestCore();
  const source = createServer(pour).listen(0, '127.0.0.1');
  await once(source, 'listening');
  const { port } = source.address() as AddressInfo;
  /** A connection to the source by way of the core. */
  const open = async () => {
    const socket = connect(core.port, '127.0.0.1');
    socket.write(`CONNECT 127.0.0.1:${port} HTTP/1.1\r\n\r\n`);
    await once(socket, 'data');
    return socket;
  };
  const openMany = async (mode: string) => {
    await core.ask('updateConfig', { mode });
    for (let i = 0; i < opened; i++) (await open()).destroy();
  };
  try {
    await core.init();
    await core.setUp(`log-level: error\nrules:\n${rules(10_000)}  - MATCH,DIRECT\n`);
    await core.ask('startListener');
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
const piece = Buffer.alloc(256 * 1024);

/** Sends everything as soon as the client says a word. */
function pour(socket: Socket): void {
  let left = size;
  const send = () => {
    while (left > 0) {
      left -= piece.length;
      if (!socket.write(piece)) return void socket.once('drain', send);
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

/** In the proportions of the lists that people use; none of them matches. */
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
