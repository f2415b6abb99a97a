/** The sample provider for tests: in memory, with a record of its requests and failures on demand. */
import { EventEmitter, once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { newPanelData, type PanelData } from '../../sample/data.ts';
import { startLines } from '../../sample/lines.ts';
import { brandOf, lineNames } from '../../sample/provider.ts';
import { Rejection, Reply, type Provider } from '../../sample/route.ts';
import { receive, respond, send, tokenOf, type Received } from '../../sample/server.ts';

/** The first four come after the request was carried out, as the worst of real failures do. */
export type Failure =
  /** Answers after `slowness`. */
  | 'slow'
  /** Does not answer before `release`. */
  | 'silent'
  /** Stops in the middle of the answer. */
  | 'broken-off'
  /** Status 502, as from a server between the panel and its users. */
  | 'server-error'
  /** Refuses with status 200. */
  | 'refusal'
  /** No longer knows the login. */
  | 'expired';

export interface Panel extends Provider {
  /** The settings that point the app at this panel: `startHost({ brand })`. */
  brand: Record<string, string>;
  /** What it printed: crash reports and the URLs of QR codes. */
  logs: string[];
  requests: Received[];
  /** Milliseconds that a slow answer takes. */
  slowness: number;
  received(path: string): Received[];
  /** Waits until so many requests for this path have come. */
  arrival(path: string, count?: number): Promise<void>;
  /** The next requests for this path fail, without `times` all of them. "*" stands for every other path. */
  fail(path: string, how: Failure, times?: number): void;
  /** Answers this for the path, whatever was asked: a text as it is, all else as JSON. */
  answer(path: string, status: number, content: unknown): void;
  /** Sends the answers that 'silent' has held back. */
  release(): void;
  /** Ends all failures and fixed answers. */
  recover(): void;
  stop(): Promise<void>;
}

interface Options {
  port?: number;
  /** Another panel's, for a second address of the same provider. */
  data?: PanelData;
}

const badGateway = new Reply('<h1>502 Bad Gateway</h1>', 502);

export async function startPanel({ port = 0, data = newPanelData() }: Options = {}): Promise<Panel> {
  const failures = new Map<string, { how: Failure; times: number }>();
  const fixed = new Map<string, Reply>();
  const held: (() => void)[] = [];
  const events = new EventEmitter();
  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) =>
      send(response, new Rejection(String(error), 500).reply),
    );
  });
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');

  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const panel: Panel = {
    url,
    data,
    lines: await startLines(lineNames),
    brand: brandOf({ url, data }),
    logs: [],
    log: (line) => void panel.logs.push(line),
    requests: [],
    slowness: 500,
    received: (path) => panel.requests.filter((request) => request.path === path),
    async arrival(path, count = 1) {
      while (panel.received(path).length < count) await once(events, 'request');
    },
    fail: (path, how, times = Infinity) => void failures.set(path, { how, times }),
    answer: (path, status, content) => void fixed.set(path, new Reply(content, status)),
    release() {
      for (const reply of held.splice(0)) reply();
    },
    recover() {
      failures.clear();
      fixed.clear();
    },
    async stop() {
      server.close();
      server.closeAllConnections();
      for (const line of panel.lines) line.stop();
    },
  };

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const received = await receive(request);
    panel.requests.push(received);
    events.emit('request');
    const failure = nextFailure(received.path);
    if (failure === 'refusal') return send(response, new Rejection('操作被拒绝', 200).reply);
    if (failure === 'expired') panel.data.sessions.delete(tokenOf(received));
    const answer = fixed.get(received.path) ?? respond(panel, received);
    const reply = () => send(response, answer);
    if (failure === 'silent') held.push(reply);
    else if (failure === 'slow') setTimeout(reply, panel.slowness).unref();
    else if (failure === 'broken-off') breakOff(response);
    else if (failure === 'server-error') send(response, badGateway);
    else reply();
  }

  function nextFailure(path: string): Failure | null {
    const failure = failures.get(path) ?? failures.get('*');
    if (!failure || failure.times === 0) return null;
    failure.times -= 1;
    return failure.how;
  }

  return panel;
}

function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 100 });
  response.write('{"status":', () => response.destroy());
}
