/** Reads a request, finds its route, and sends the reply. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text as readText } from 'node:stream/consumers';
import { crashReportRoutes } from './crash-reports.ts';
import type { Account } from './data.ts';
import { documentRoutes } from './documents.ts';
import { imageRoutes } from './images.ts';
import { panelRoutes } from './panel-api.ts';
import { payRoutes } from './pay-page.ts';
import { Rejection, Reply, type Provider, type Routes } from './route.ts';
import { updateRoutes } from './updates.ts';

/**
 * Each request passes through three steps in a fixed order: `receive` reads it whole, `respond`
 * looks up a handler in this merged table and wraps its result, and `send` writes the reply. The
 * provider saves its data between the last two steps. Where two of the spread tables share a key,
 * the later one wins.
 */
const routes: Routes = {
  ...panelRoutes,
  ...documentRoutes,
  ...payRoutes,
  ...updateRoutes,
  ...imageRoutes,
  ...crashReportRoutes,
};

export interface Received {
  method: string;
  path: string;
  query: string;
  headers: IncomingMessage['headers'];
  text: string;
  body: Record<string, unknown>;
}

export async function receive(request: IncomingMessage): Promise<Received> {
  // `request.url` holds only the path and query, so the URL needs a base, whose host is then
  // ignored.
  const { pathname, search } = new URL(request.url ?? '', 'http://panel');
  const { method = '', headers } = request;
  const text = await readText(request);
  // An empty or non-JSON body leaves `body` as `{}`, so handlers can read fields from it and find
  // them undefined; `text` keeps what was sent.
  const isJson = text !== '' && headers['content-type']?.includes('json');
  const body = (isJson ? JSON.parse(text) : {}) as Record<string, unknown>;
  return { method, path: pathname, query: search, headers, text, body };
}

export const tokenOf = ({ headers }: Received) => headers.authorization?.replace('Bearer ', '') ?? '';

export function respond(provider: Provider, received: Received): Reply {
  const { method, path, query, text, body } = received;
  const parameterAt = path.lastIndexOf('/') + 1;
  const route = routes[`${method} ${path}`] ?? routes[`${method} ${path.slice(0, parameterAt)}*`];
  const account = provider.data.sessions.get(tokenOf(received));
  try {
    if (!route) throw new Rejection('Not Found', 404);
    if (path.startsWith('/api/v1/user/') && !account) throw new Rejection('未登录或登陆已过期', 403);
    const parameter = path.slice(parameterAt);
    // The cast is true only under `/api/v1/user/`, where the check above has run; elsewhere
    // `account` can be undefined.
    const request = { parameter, query: new URLSearchParams(query), text, body, account: account as Account };
    // Handlers must return synchronously: a promise would be wrapped as data and serialized as
    // `{}`.
    const result = route({ ...provider, ...request });
    if (result instanceof Reply) return result;
    return new Reply({ status: 'success', message: '操作成功', data: result, error: null });
  } catch (error) {
    if (error instanceof Rejection) return error.reply;
    // Other errors go on to the caller, which answers them with status 500.
    throw error;
  }
}

export function send(response: ServerResponse, { status, content, contentType }: Reply): void {
  const isRaw = typeof content === 'string' || content instanceof Uint8Array;
  const body = isRaw ? content : JSON.stringify(content);
  // The length counts bytes, not characters: 操作成功 has 4 characters but takes 12 bytes in UTF-8.
  response.writeHead(status, {
    'Content-Type': contentType ?? (isRaw ? 'text/html; charset=utf-8' : 'application/json'),
    'Content-Length': Buffer.byteLength(body),
  });
  response.end(body);
}
