/** The panel's server, the record of what reached it, and its failures. */
import { EventEmitter, once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { Bare, endpoints, Refusal } from '../../sample/panel-api.ts';
import { newPanelData, type Account, type PanelData } from '../../sample/data.ts';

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

/** A request that reached the panel. */
export interface Received {
  method: string;
  path: string;
  query: string;
  headers: IncomingMessage['headers'];
  body: Record<string, unknown>;
}

export interface Panel {
  url: string;
  data: PanelData;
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
  mend(): void;
  stop(): Promise<void>;
}

interface Options {
  port?: number;
  /** Another panel's, for a second address of the same provider. */
  data?: PanelData;
}

interface Answer {
  status: number;
  content: unknown;
}

const badGateway: Answer = { status: 502, content: '<h1>502 Bad Gateway</h1>' };

export async function startPanel({ port = 0, data = newPanelData() }: Options = {}): Promise<Panel> {
  const failures = new Map<string, { how: Failure; times: number }>();
  const fixed = new Map<string, Answer>();
  const held: (() => void)[] = [];
  const events = new EventEmitter();
  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => send(response, refusal(String(error), 500)));
  });
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');

  const panel: Panel = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    data,
    requests: [],
    slowness: 500,
    received: (path) => panel.requests.filter((request) => request.path === path),
    async arrival(path, count = 1) {
      while (panel.received(path).length < count) await once(events, 'request');
    },
    fail: (path, how, times = Infinity) => void failures.set(path, { how, times }),
    answer: (path, status, content) => void fixed.set(path, { status, content }),
    release() {
      for (const reply of held.splice(0)) reply();
    },
    mend() {
      failures.clear();
      fixed.clear();
    },
    async stop() {
      server.close();
      server.closeAllConnections();
    },
  };

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const received = await read(request);
    panel.requests.push(received);
    events.emit('request');
    const failure = nextFailure(received.path);
    if (failure === 'refusal') return send(response, refusal('操作被拒绝', 200));
    if (failure === 'expired') panel.data.sessions.delete(tokenOf(received));
    const answer = fixed.get(received.path) ?? carryOut(panel, received);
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

async function read(request: IncomingMessage): Promise<Received> {
  const { pathname, search } = new URL(request.url ?? '', 'http://panel');
  const body = JSON.parse((await text(request)) || '{}') as Record<string, unknown>;
  return { method: request.method ?? '', path: pathname, query: search, headers: request.headers, body };
}

const tokenOf = ({ headers }: Received) => headers.authorization?.replace('Bearer ', '') ?? '';

function carryOut({ data, url }: Panel, received: Received): Answer {
  const { method, path, query, body } = received;
  const account = data.sessions.get(tokenOf(received));
  const endpoint = endpoints[`${method} ${path}`];
  try {
    if (!endpoint) throw new Refusal('Not Found', 404);
    if (path.startsWith('/api/v1/user/') && !account) throw new Refusal('未登录或登陆已过期', 403);
    const request = { data, url, query: new URLSearchParams(query), body, account: account as Account };
    const result = endpoint(request);
    if (result instanceof Bare) return { status: 200, content: result.content };
    return { status: 200, content: { status: 'success', message: '操作成功', data: result, error: null } };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return refusal(error.message, error.status);
  }
}

const refusal = (message: string, status: number): Answer => ({
  status,
  content: { status: 'fail', message, data: null, error: null },
});

function send(response: ServerResponse, { status, content }: Answer): void {
  const isText = typeof content === 'string';
  response.writeHead(status, { 'Content-Type': isText ? 'text/html; charset=utf-8' : 'application/json' });
  response.end(isText ? content : JSON.stringify(content));
}

function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 100 });
  response.write('{"status":', () => response.destroy());
}
