/** Which requests are retried, tested end to end: bridge, host, proxy, panel. */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { connectHost } from '../../../testing/start-host.ts';
import { Http } from '../../common/http/http.ts';
import type { XBoardSDK } from '../sdk.ts';

/**
 * The tests steer this shared object: they assign `timeouts`, `http`, `duringPause` or `host` to
 * set up a failure, and read `pauses`, which gets one entry per retry. Exact counts below rely on
 * it starting empty in each test.
 */
const connected = connectPanel('anna@example.com');
/**
 * Nothing is expected to listen on this port, so connecting fails before any byte of a request is
 * sent.
 */
const nowhere = 'http://127.0.0.1:1';
const transfer = '/api/v1/user/transfer';
const plans = '/api/v1/user/plan/fetch';

/** Every call with side effects, and its path. A login has some, too: the panel counts wrong passwords. */
const writes: [path: string, (sdk: XBoardSDK) => Promise<unknown>][] = [
  [transfer, (sdk) => sdk.invite.transferCommission(100)],
  ['/api/v1/user/ticket/withdraw', (sdk) => sdk.invite.withdrawCommission('USDT', 'x')],
  ['/api/v1/user/invite/save', (sdk) => sdk.invite.generateInviteCode()],
  ['/api/v1/user/order/save', (sdk) => sdk.order.createOrder(1n, 'year_price')],
  ['/api/v1/user/order/checkout', (sdk) => sdk.payment.checkout('1', '1')],
  ['/api/v1/user/order/cancel', (sdk) => sdk.order.cancelOrder('1')],
  ['/api/v1/passport/auth/forget', (sdk) => sdk.auth.resetPassword('a@b', '123456', 'password')],
  ['/api/v1/passport/auth/login', (sdk) => sdk.auth.login('a@b', 'password')],
  ['/api/v1/passport/auth/register', (sdk) => sdk.auth.register('a@b', 'password')],
  ['/api/v1/passport/comm/sendEmailVerify', (sdk) => sdk.auth.sendEmailVerifyCode('a@b')],
];

/** Whether the failure, thrown or returned, is marked as safe to retry. */
async function isMarkedUnsent(call: Promise<unknown>): Promise<boolean> {
  // The auth calls return their failure as `error`, the others throw it. Both ways end in one
  // value here.
  const failure = await call.then(
    (result) => (result as { error?: unknown }).error,
    (error: unknown) => error,
  );
  // A call that succeeds has no failure and must stop the test here. Otherwise the missing mark
  // would read as false, which many tests expect.
  expect(failure).toBeDefined();
  return (failure as { neverSent?: boolean }).neverSent === true;
}

test.each(writes)('%s reaches the panel once, however its response fails', async (path, call) => {
  const { panel, sdk, pauses } = connected;
  const failures = ['silent', 'interrupted', 'server-error'] as const;
  for (const [i, failure] of failures.entries()) {
    panel.fail(path, failure);
    // Only a silent panel needs the short limit; the other failures end the request by themselves.
    connected.timeouts = failure === 'silent' ? { idle: 200 } : {};
    expect(await isMarkedUnsent(call(sdk)), failure).toBe(false);
    // Waits for request 1, 2, then 3, which proves that each failure came after the panel had the
    // request.
    await panel.arrival(path, i + 1);
  }
  panel.recover();
  // A 2xx status proves nothing: the body is not JSON, so `readResponse` throws, and the write may
  // still have been executed.
  panel.respond(path, 200, '<p>Sign in to this Wi-Fi</p>');
  expect(await isMarkedUnsent(call(sdk))).toBe(false);
  // Three failures and the Wi-Fi page make 4 requests. A single retry would make it 5.
  expect(panel.received(path)).toHaveLength(4);
  expect(pauses).toEqual([]);
});

test.each(writes)('%s is retried when it was never sent', async (_path, call) => {
  connected.sdk.updateBaseUrl(nowhere);
  expect(await isMarkedUnsent(call(connected.sdk))).toBe(true);
  // Two pauses are `maxRetries`: the first attempt and both retries failed to connect.
  expect(connected.pauses).toHaveLength(2);
});

async function listening(server: Server): Promise<string> {
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** Sends all requests through a proxy that passes each CONNECT socket to `treat`. */
async function throughProxy(treat: (client: Duplex) => void): Promise<void> {
  // Node hands over the bare socket on CONNECT and writes no reply itself, so `treat` decides what
  // the client sees.
  const proxy = createServer().on('connect', (_request, client) => {
    // Without a listener, a connection reset by the client would be thrown as an uncaught error.
    client.on('error', () => {});
    onTestFinished(() => void client.destroy());
    treat(client);
  });
  connected.http = new Http({ proxy: await listening(proxy) });
  // The name need not resolve: the client only passes it to the proxy, and `openTunnel` connects
  // to the test panel whatever the target.
  connected.sdk.updateBaseUrl('http://panel.example');
}

const tunnelIsOpen = 'HTTP/1.1 200 OK\r\n\r\n';

/**
 * Forwards the client's bytes to the panel and returns the panel's socket. The response goes
 * nowhere unless the caller pipes it back.
 */
function openTunnel(client: Duplex): Duplex {
  const panel = connect(Number(new URL(connected.panel.url).port), '127.0.0.1').on('error', () => {});
  client.write(tunnelIsOpen);
  return client.pipe(panel);
}

test('a transfer that a proxy rejects twice is executed once', async () => {
  const { panel, sdk, pauses } = connected;
  await throughProxy((client) => {
    // With 0 and 1 pauses made, the attempt gets a 502 instead of a tunnel, so the transfer itself
    // was not sent. The third attempt gets through.
    if (pauses.length < 2) client.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
    else openTunnel(client).pipe(client);
  });
  expect(await sdk.invite.transferCommission(100)).toBe(true);
  expect(panel.data.accounts[0]?.balance).toBe(1150);
});

test('a transfer whose tunnel breaks after the request is not retried, nor sent directly', async () => {
  const { panel, sdk } = connected;
  // The first bytes of the panel's response trigger the break, so the panel has the request while
  // the client sees no response.
  await throughProxy((client) => openTunnel(client).once('data', () => client.destroy()));
  // Keeps the proxy and adds the fallback, which would otherwise be a second way to send the same
  // transfer.
  connected.http = new Http({ ...connected.http.options, isDirectFallback: true });
  // Only 127.0.0.1 itself bypasses the proxy.
  sdk.updateBaseUrl(panel.url.replace('127.0.0.1', 'localhost'));
  expect(await isMarkedUnsent(sdk.invite.transferCommission(100))).toBe(false);
  expect(panel.received(transfer)).toHaveLength(1);
});

test('a transfer that failed as neverSent is not sent when its tunnel opens late', async () => {
  const waiting: Duplex[] = [];
  // The proxy accepts and stays mute, so each attempt runs into the connect timeout of 200 ms.
  await throughProxy((client) => waiting.push(client));
  connected.timeouts = { connect: 200 };
  expect(await isMarkedUnsent(connected.sdk.invite.transferCommission(100))).toBe(true);
  for (const client of waiting) {
    client.write(tunnelIsOpen);
    // An abandoned socket ends or fails without a byte. A request sent through the late tunnel
    // would show up as text.
    expect(await text(client).catch(() => '')).toBe('');
  }
});

test('a DNS failure is reported as unknownHost and neverSent', async () => {
  // No proxy is set here, so the name is looked up, and `.example` is reserved and does not
  // resolve.
  connected.sdk.updateBaseUrl('http://panel.example');
  expect(await connected.sdk.auth.register('a@b', 'password')).toMatchObject({
    error: { kind: 'unknownHost', neverSent: true },
  });
});

test('neverSent is false for a transfer that was redirected to an unreachable URL', async () => {
  // A 307 repeats the method and body at the new URL. This server already had the transfer, so the
  // failed second hop does not make it unsent.
  const server = createServer((_request, response) => response.writeHead(307, { location: nowhere }).end());
  connected.sdk.updateBaseUrl(await listening(server));
  expect(await isMarkedUnsent(connected.sdk.invite.transferCommission(100))).toBe(false);
  expect(connected.pauses).toEqual([]);
});

test('a transfer is not retried when the host dies mid-request', async () => {
  const { host, panel, sdk, pauses } = connected;
  panel.fail(transfer, 'silent');
  // Not awaited yet: the host has to die after the request arrives and before the call settles.
  const isUnsent = isMarkedUnsent(sdk.invite.transferCommission(100));
  await panel.arrival(transfer);
  await host.kill();
  expect(await isUnsent).toBe(false);
  expect(pauses).toEqual([]);
  await host.stop();
  // Replaces the killed host in the shared object.
  connected.host = await connectHost();
});

test('a transfer is never retried for another account', async () => {
  const { panel, sdk } = connected;
  sdk.updateBaseUrl(nowhere);
  // The panel is reachable again when the pause ends, so a retry would go through, but with
  // another user signed in.
  connected.duringPause = async () => {
    sdk.updateBaseUrl(panel.url);
    await connected.signIn('boris@example.com');
  };
  await expect(sdk.invite.transferCommission(100)).rejects.toMatchObject({
    failure: 'cancelled',
    neverSent: false,
  });
});

test('a coupon check is retried', async () => {
  const { panel, sdk } = connected;
  // Fails twice, so the last allowed retry succeeds. Unlike a write, this call is repeated
  // although the panel had received it.
  panel.fail('/api/v1/user/coupon/check', 'interrupted', 2);
  expect(await sdk.order.checkCoupon('HALF', 1n, 'monthly')).toMatchObject({ value: 50 });
});

test('a read is retried with backoff, and fails with the last response', async () => {
  const { panel, sdk, pauses } = connected;
  panel.fail('*', 'server-error', 2);
  expect(await sdk.plan.getPlans()).toHaveLength(2);
  panel.respond(plans, 503, { message: 'Under maintenance' });
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ message: 'Under maintenance', statusCode: 503 });
  panel.fail(plans, 'slow');
  panel.slowness = 60_000;
  connected.timeouts = { idle: 200 };
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ failure: 'idle-timeout' });
  // Three calls of three attempts each make 9 requests, and two pauses per call make 6.
  await panel.arrival(plans, 9);
  expect(pauses).toHaveLength(6);
  // Even entries are first pauses of 500 ms, odd ones second pauses of 1000 ms, each with a jitter
  // of up to 200 ms either way.
  for (const [i, pause] of pauses.entries())
    expect(Math.abs(pause - (i % 2 === 0 ? 500 : 1000))).toBeLessThanOrEqual(200);
});

test('no retry starts after 15 seconds', async () => {
  const { panel, sdk } = connected;
  // Only this clock is faked. Real timers keep the requests and pauses running.
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  panel.fail(plans, 'server-error');
  // Jumps just past `retryPeriod` during the first pause. The retry after that pause still
  // arrives, and the second one is refused, hence 2 requests.
  connected.duringPause = () => vi.advanceTimersByTime(15_001);
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ statusCode: 502 });
  expect(panel.received(plans)).toHaveLength(2);
});

test('a response that trickles is given up in time, and the request is not repeated', async () => {
  const requests: unknown[] = [];
  const trickling = createServer((request, response) => {
    requests.push(request.url);
    // A byte every 50 ms keeps the connection from ever being idle, so only the limit on the whole
    // response can end it.
    const timer = setInterval(() => response.write(' '), 50);
    response.on('close', () => clearInterval(timer));
  });
  connected.sdk.updateBaseUrl(await listening(trickling));
  connected.timeouts = { trickle: 300 };
  const { invite, plan } = connected.sdk;
  const outcomes = await Promise.allSettled([invite.transferCommission(100), plan.getPlans()]);
  const failure = { reason: { failure: 'total-timeout', neverSent: false } };
  expect(outcomes).toMatchObject([failure, failure]);
  // One request per call: even the read, which may otherwise be repeated, is not retried after a
  // total timeout.
  expect(requests).toHaveLength(2);
});

test('neverSent is false if any earlier attempt reached the server', async () => {
  const { panel, sdk } = connected;
  panel.fail(plans, 'server-error');
  // The first attempt got a 502, the later ones cannot connect. The failure describes the last
  // attempt, but `neverSent` covers them all.
  connected.duringPause = () => panel.stop();
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ failure: 'unreachable', neverSent: false });
});
