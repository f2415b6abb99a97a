/** One HTTP request and its response, over a connection that nothing else uses meanwhile. */
import { addAbortSignal, Readable } from 'node:stream';
import { Agent, buildConnector, ProxyAgent, type Dispatcher } from 'undici';
import {
  BridgeError,
  type BridgeErrorCode,
  type HttpRequest,
  type HttpTimeouts,
} from '../../bridge/contract.ts';
import { currentNetwork } from '../network.ts';
import { openSocket } from '../open-socket.ts';
import { keepConnection, takeConnection, type Connection } from './idle-connections.ts';
import type { RequestBody } from './request-body.ts';
import { SpeedCheck } from './speed-check.ts';

/**
 * Handed over once the final head is in, while the body may still be arriving. The receiver must
 * read `body` to its end or destroy it, or the connection is not released.
 */
export interface Exchange {
  status: number;
  headers: [name: string, value: string][];
  /** The raw body, possibly compressed. Destroying it closes the connection. */
  body: Readable;
}

interface Sending {
  signal: AbortSignal;
  /** When the first request of a chain of redirects was sent, in milliseconds. */
  started: number;
}

/** A server may be closing a kept connection just now, so only what may be sent again uses one. */
export async function exchange(
  request: HttpRequest,
  url: URL,
  content: RequestBody | null,
  sending: Sending,
): Promise<Exchange> {
  // All four parts must agree before a connection is shared: a request that names a proxy does not
  // get a connection that was opened without one.
  const key = [request.pool, currentNetwork(), request.proxy, url.origin].join(' ');
  const sendOver = (agent: Dispatcher) => exchangeOver({ key, agent }, request, url, content, sending);
  const kept = request.method === 'GET' ? takeConnection(key) : null;
  try {
    // `await` keeps a rejection inside this try. Only an interruption before the response head
    // leads to a second attempt; timeouts and aborts go straight to the caller.
    if (kept) return await sendOver(kept);
  } catch (error) {
    if (!(error instanceof BridgeError) || error.code !== 'interrupted') throw error;
  }
  return sendOver(connectionFor(request, url));
}

/**
 * The body stream is where every exchange ends. Timeouts, aborts and network errors destroy it,
 * which stops the timers and closes the connection. Its error rejects the promise until a head has
 * arrived, and reaches the body's reader after that.
 */
function exchangeOver(
  { key, agent }: Connection,
  request: HttpRequest,
  url: URL,
  content: RequestBody | null,
  { signal, started }: Sending,
): Promise<Exchange> {
  const { timeouts } = request;
  let isComplete = false;
  const speed = new SpeedCheck(timeouts.trickle);
  let controller: Dispatcher.DispatchController | null = null;
  let timer: NodeJS.Timeout | undefined;
  const fail = (stage: Stage) => body.destroy(timeoutError(stage, url, timeouts[stage]));
  /** Replaces the running timeout with that of the next stage. */
  const startTimeout = (stage: Stage) => {
    clearTimeout(timer);
    if (timeouts[stage] > 0) timer = setTimeout(fail, timeouts[stage], stage);
  };
  // `started` belongs to the first request, so redirects share one allowance: with a total of
  // 30000 and a redirect after 12000 ms, 18000 ms remain.
  const total =
    timeouts.total > 0 ? setTimeout(fail, started + timeouts.total - performance.now(), 'total') : undefined;
  const body = new Readable({
    // Runs when the stream has room for more, so idle time counts while the server is awaited, not
    // while a slow reader leaves the buffer full.
    read() {
      startTimeout('idle');
      speed.wait();
      controller?.resume();
    },
    destroy(error, done) {
      clearTimeout(timer);
      clearTimeout(total);
      // A body read to its end is destroyed too, by Node's autoDestroy, so finished responses also
      // pass here. An unfinished one must not be kept, since its remaining data would still be on
      // the connection.
      if (request.pool && isComplete) keepConnection({ key, agent });
      else void agent.destroy().catch(() => {});
      done(error);
    },
  });
  addAbortSignal(signal, body);

  async function* chunks(sent: RequestBody) {
    for await (const chunk of sent.chunks()) {
      // Runs whenever another chunk is wanted, so the limit applies to each chunk and not to the
      // whole upload.
      startTimeout('send');
      yield chunk;
    }
    startTimeout('idle');
  }

  return new Promise((resolve, reject) => {
    body.on('error', reject);
    startTimeout('connect');
    agent.dispatch(
      {
        origin: url.origin,
        path: url.pathname + url.search,
        method: request.method as Dispatcher.HttpMethod,
        headers: headersFor(request, url, content),
        body: content && Readable.from(chunks(content), { objectMode: false }),
        headersTimeout: 0,
        bodyTimeout: 0,
      },
      {
        // A controller that is set also tells onResponseError that the connection was made. With
        // content, chunks() switches the timer instead.
        onRequestStart(started) {
          controller = started;
          if (!content) startTimeout('idle');
        },
        onResponseStart(_, status, headers) {
          // Interim responses such as 103 are not the answer; resolving with one would lose the
          // real status.
          if (status < 200) return;
          clearTimeout(timer);
          resolve({ status, headers: pairs(headers), body });
        },
        // A full buffer makes push() return false, which pauses the network until read() resumes
        // it.
        onResponseData(_, chunk) {
          clearTimeout(timer);
          if (speed.isTooSlow(chunk.length)) fail('trickle');
          else if (!body.push(chunk)) controller?.pause();
        },
        onResponseEnd() {
          clearTimeout(timer);
          // The reader may still be working through buffered data, and the total limit must not
          // destroy a response that has arrived in full.
          clearTimeout(total);
          isComplete = true;
          body.push(null);
        },
        onResponseError(_, error) {
          // After a timeout or an abort the body is already destroyed, so this call changes
          // nothing and the first error stands.
          body.destroy(networkError(error, url, controller !== null));
        },
      },
    );
  });
}

/** 127.0.0.1 always bypasses the proxy. */
function connectionFor({ pool, proxy, timeouts }: HttpRequest, url: URL): Dispatcher {
  const connect = { timeout: timeouts.connect };
  // With 0, the server is asked to close the connection.
  const pipelining = pool ? 1 : 0;
  return proxy && url.hostname !== '127.0.0.1'
    ? new ProxyAgent({ uri: proxy, proxyTls: connect, requestTls: connect, pipelining })
    : new Agent({ connect: connector(timeouts.connect), pipelining });
}

/**
 * Opens the TCP connection with openSocket() and leaves only the TLS handshake to undici. A
 * default port is an empty string in a URL, so Number gives 0 and 443 or 80 takes its place.
 */
function connector(timeout: number): buildConnector.connector {
  const encrypt = buildConnector({ timeout });
  return (target, done) => {
    const isSecure = target.protocol === 'https:';
    const port = Number(target.port) || (isSecure ? 443 : 80);
    openSocket({ host: target.hostname, port, timeout, noDelay: true }).then(
      (httpSocket) => (isSecure ? encrypt({ ...target, httpSocket }, done) : done(null, httpSocket)),
      (error: Error) => done(error, null),
    );
  };
}

function headersFor(request: HttpRequest, url: URL, content: RequestBody | null) {
  const headers = new Map<string, string[]>();
  const add = (name: string, value: string) => headers.set(name, [...(headers.get(name) ?? []), value]);
  for (const [name = '', value = ''] of request.headers) add(name.toLowerCase(), value);
  if (!headers.has('accept-encoding')) add('accept-encoding', 'gzip, deflate, br');
  // Percent-encoding is undone first, so `me%40home` logs in as `me@home`. An Authorization header
  // in the request takes precedence.
  if (url.username && !headers.has('authorization')) {
    const login = `${decodeURIComponent(url.username)}:${decodeURIComponent(url.password)}`;
    add('authorization', `Basic ${Buffer.from(login).toString('base64')}`);
  }
  headers.delete('content-length');
  if (content) add('content-length', String(content.length));
  // undici accepts an array only for headers that may be repeated.
  return Object.fromEntries(
    Array.from(headers, ([name, values]) => [name, values.length === 1 ? values[0] : values]),
  );
}

const pairs = (headers: Record<string, string | string[] | undefined>) =>
  Object.entries(headers).flatMap(([name, values]) =>
    [values ?? []].flat().map((value): [string, string] => [name, value]),
  );

type Stage = Exclude<keyof HttpTimeouts, '$kind'>;

const timeoutTexts: Record<Stage, [BridgeErrorCode, what: string]> = {
  connect: ['connect-timeout', 'could not be reached for'],
  send: ['send-timeout', 'accepted no data for'],
  idle: ['idle-timeout', 'sent nothing for'],
  total: ['total-timeout', 'did not finish its response within'],
  trickle: ['total-timeout', 'sent less than a kilobyte a second for'],
};

function timeoutError(stage: Stage, url: URL, milliseconds: number) {
  const [code, what] = timeoutTexts[stage];
  return new BridgeError(code, `${url.hostname} ${what} ${milliseconds / 1000} seconds`);
}

/**
 * The certificate test comes before the last choice because a failed TLS handshake precedes the
 * request and would otherwise count as unreachable. `interrupted` means that the server may have
 * received the request.
 */
function networkError(error: Error, url: URL, isConnected: boolean): BridgeError {
  const { code = error.message } = error as NodeJS.ErrnoException;
  if (code === 'UND_ERR_INVALID_ARG') return new BridgeError('bad-argument', error.message);
  if (/CERT|^UNABLE_TO_|^INVALID_(CA|PURPOSE)$|^HOSTNAME_MISMATCH$/.test(code))
    return new BridgeError('bad-certificate', `The certificate of ${url.hostname} is not valid (${code})`);
  return isConnected
    ? new BridgeError('interrupted', `The connection to ${url.hostname} was interrupted (${code})`)
    : new BridgeError('unreachable', `${url.hostname} cannot be reached (${code})`);
}
