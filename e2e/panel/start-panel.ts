/** The panel's server, the record of what reached it, and its failures. */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { Bare, endpoints, Refusal } from './endpoints.ts';
import { newPanelData, type Account, type PanelData } from './panel-data.ts';

/** The first four come after the request was carried out, as the worst of real failures do. */
export type Failure =
  /** Answers after `slowness`. */
  | 'slow'
  /** Never answers. */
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
  /** The next requests for this path fail, without `times` all of them. */
  fail(path: string, how: Failure, times?: number): void;
  /** Answers this JSON for the path, whatever was asked. */
  answer(path: string, status: number, json: unknown): void;
  /** Ends all failures and fixed answers. */
  mend(): void;
  stop(): Promise<void>;
}

interface Answer {
  status: number;
  json: unknown;
}

export async function startPanel(port = 0): Promise<Panel> {
  const failures = new Map<string, { how: Failure; times: number }>();
  const fixed = new Map<string, Answer>();
  const server = createServer((request, response) => void serve(request, response));
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');

  const panel: Panel = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    data: newPanelData(),
    requests: [],
    slowness: 500,
    received: (path) => panel.requests.filter((request) => request.path === path),
    fail: (path, how, times = Infinity) => void failures.set(path, { how, times }),
    answer: (path, status, json) => void fixed.set(path, { status, json }),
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
    const { pathname, search } = new URL(request.url ?? '', panel.url);
    const received: Received = {
      method: request.method ?? '',
      path: pathname,
      query: search,
      headers: request.headers,
      body: JSON.parse((await text(request)) || '{}') as Record<string, unknown>,
    };
    panel.requests.push(received);
    const failure = nextFailure(pathname);
    if (failure === 'expired') panel.data.sessions.delete(tokenOf(received));
    const refused = { status: 200, json: { status: 'fail', message: '操作被拒绝', data: null } };
    const answer = failure === 'refusal' ? refused : (fixed.get(pathname) ?? carryOut(panel, received));
    send(response, answer, failure, panel.slowness);
  }

  function nextFailure(path: string): Failure | null {
    const failure = failures.get(path);
    if (!failure || failure.times === 0) return null;
    failure.times -= 1;
    return failure.how;
  }

  return panel;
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
    if (result instanceof Bare) return { status: 200, json: result.json };
    return { status: 200, json: { status: 'success', message: '操作成功', data: result, error: null } };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return {
      status: error.status,
      json: { status: 'fail', message: error.message, data: null, error: null },
    };
  }
}

function send(response: ServerResponse, answer: Answer, failure: Failure | null, slowness: number): void {
  if (failure === 'silent') return;
  const isError = failure === 'server-error';
  const body = isError ? '<h1>502 Bad Gateway</h1>' : JSON.stringify(answer.json);
  const write = () => {
    response.writeHead(isError ? 502 : answer.status, {
      'Content-Type': isError ? 'text/html' : 'application/json',
      'Content-Length': Buffer.byteLength(body),
    });
    if (failure === 'broken-off') response.write(body.slice(0, 5), () => response.destroy());
    else response.end(body);
  };
  setTimeout(write, failure === 'slow' ? slowness : 0);
}
