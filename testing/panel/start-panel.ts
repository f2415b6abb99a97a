/** The sample provider for tests: in memory, with a record of its requests and failures on demand. */
import { EventEmitter, once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { newPanelData, type PanelData } from '../../sample/data.ts';
import { startLines } from '../../sample/lines.ts';
import { brandOf, lineNames } from '../../sample/provider.ts';
import { Rejection, Reply, type Provider } from '../../sample/route.ts';
import { receive, respond, send, tokenOf, type Received } from '../../sample/server.ts';

/** The first four happen after the request has taken effect, like the worst real failures. */
export type Failure =
  /** Responds after `slowness` milliseconds. */
  | 'slow'
  /** Does not respond until `release`. */
  | 'silent'
  /** Closes the connection in the middle of the response. */
  | 'interrupted'
  /** Status 502, as from a reverse proxy. */
  | 'server-error'
  /** Rejects the request with status 200. */
  | 'rejection'
  /** Invalidates the caller's token. */
  | 'expired';

export interface Panel extends Provider {
  /** The settings that point the app at this panel: `startHost({ brand })`. */
  brand: Record<string, string>;
  /** Its log: crash reports and the URLs of QR codes. */
  logs: string[];
  requests: Received[];
  /** The delay of a 'slow' response, in milliseconds. */
  slowness: number;
  received(path: string): Received[];
  /** Waits until `count` requests for this path have arrived. */
  arrival(path: string, count?: number): Promise<void>;
  /** Fails the next `times` requests for this path, by default all. "*" matches every other path. */
  fail(path: string, how: Failure, times?: number): void;
  /**
   * Sets a fixed response for the path: a string is sent unchanged, anything else as JSON. "*" matches every other path,
   * as if another server had taken the endpoint's place.
   */
  respond(path: string, status: number, content: unknown): void;
  /** Sends the responses that 'silent' has held back. */
  release(): void;
  /** Clears all failures and fixed responses. */
  recover(): void;
  stop(): Promise<void>;
}

interface Options {
  port?: number;
  /** Another panel's data, to make this a second endpoint of the same provider. */
  data?: PanelData;
}

const badGateway = new Reply('<h1>502 Bad Gateway</h1>', 502);

export async function startPanel({ port = 0, data = newPanelData() }: Options = {}): Promise<Panel> {
  const failures = new Map<string, { how: Failure; times: number }>();
  const fixed = new Map<string, Reply>();
  const held: (() => void)[] = [];
  // A test may wait for several paths of which only one is ever requested.
  const events = new EventEmitter().setMaxListeners(0);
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
    respond: (path, status, content) => void fixed.set(path, new Reply(content, status)),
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
    if (failure === 'rejection') return send(response, new Rejection('操作被拒绝', 200).reply);
    if (failure === 'expired') panel.data.sessions.delete(tokenOf(received));
    const result = fixed.get(received.path) ?? fixed.get('*') ?? respond(panel, received);
    const reply = () => send(response, result);
    if (failure === 'silent') held.push(reply);
    else if (failure === 'slow') setTimeout(reply, panel.slowness).unref();
    else if (failure === 'interrupted') interrupt(response);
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

function interrupt(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 100 });
  response.write('{"status":', () => response.destroy());
}
