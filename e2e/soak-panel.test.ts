/**
 * Walks at random through sign-ins, sign-outs, expiries, syncs and payments, while endpoints die or are replaced by other
 * servers, the line is dead and the host is killed. After each step everything stored must belong to the signed-in
 * account, which can still see its plan, and no write may have reached the panel twice. `npm run soak COUNT` takes many
 * steps, the tests a few.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { newAccount, newPanelData, orderStatus, type Account } from '../sample/data.ts';
import { bootstrapDocument, bootstrapPath, subscriptionDocument } from '../sample/documents.ts';
import { startPanel, type Panel } from '../testing/panel/start-panel.ts';
import { randomFrom } from '../testing/random.ts';
import { freePort } from '../testing/servers.ts';
import type { HostOptions } from '../testing/start-host.ts';
import type { PanelRun } from './panel-run.ts';

const steps = Number(process.env.LUMVANE_SOAK ?? 20);
const random = randomFrom(steps);
const anyOf = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)]!;

const writePaths = ['order/save', 'order/checkout', 'order/cancel', 'transfer', 'ticket/withdraw'].map(
  (path) => `/api/v1/user/${path}`,
);

const data = newPanelData();
data.accounts = [
  newAccount('anna@example.com', { planId: 1 }),
  newAccount('boris@example.com', { planId: 1 }),
  newAccount('clara@example.com', { planId: 1 }),
  newAccount('dora@example.com'),
];
/** Logins that the panel has ended, and that the app may still hold. */
const expiredSessions = new Map<string, Account>();

/** With a name, because requests to 127.0.0.1 bypass the proxy. */
const urls: string[] = [];
/** The endpoints that are up, by URL. */
const alive = new Map<string, Panel>();
/** Those of them where another server responds. */
const replaced = new Set<Panel>();
/** Also those that have died, for their requests. */
const panels: Panel[] = [];
let run: PanelRun;
let payments = 0;

const counts: Record<string, number> = {};
const count = (event: string) => void (counts[event] = (counts[event] ?? 0) + 1);

/** The name of the account's only proxy, by which any copy of its subscription can be found. */
const lineOf = ({ email }: Account) => `line-of-${email}`;

const subscriptionOf = (account: Account) => `
proxies: [{ name: ${lineOf(account)}, type: socks5, server: 127.0.0.1, port: 1 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${lineOf(account)}] }]
rules: ["MATCH,Proxy"]`;

function serveNormally(panel: Panel): void {
  replaced.delete(panel);
  panel.recover();
  panel.respond(bootstrapPath, 200, bootstrapDocument(data.key, { api: urls }));
  for (const account of data.accounts.filter(({ planId }) => planId !== null)) {
    const document = subscriptionDocument(data.key, subscriptionOf(account));
    panel.respond(`/s/encrypted/${account.subscribeToken}`, 200, document);
  }
}

async function startEndpoint(url: string): Promise<void> {
  const panel = await startPanel({ data, port: Number(new URL(url).port) });
  panels.push(panel);
  alive.set(url, panel);
  serveNormally(panel);
}

/** At least two work afterwards, so that the next step can lose one. */
async function reviveEndpoints(): Promise<void> {
  for (const url of urls) {
    const isWanted = random() < 0.5 || alive.size < 2;
    if (!alive.has(url) && isWanted) await startEndpoint(url);
  }
  alive.forEach(serveNormally);
  if (alive.size > 2) replaceEndpoint(anyOf([...alive.values()]));
  anyOf([...alive.values()]).fail(bootstrapPath, 'silent');
}

/** What responds instead of the panel. */
const otherServers = [
  { name: 'a parked domain', status: 200, page: '<h1>This domain is for sale</h1>' },
  { name: 'a login portal', status: 401, page: '<h1>Sign in to this Wi-Fi</h1>' },
  { name: 'a failing gateway', status: 502, page: '<h1>Bad Gateway</h1>' },
];

function replaceEndpoint(panel: Panel): void {
  const { name, status, page } = anyOf(otherServers);
  count(`steps with ${name}`);
  panel.recover();
  panel.respond('*', status, page);
  replaced.add(panel);
}

async function stopEndpoint(panel: Panel): Promise<void> {
  for (const [url, each] of alive) if (each === panel) alive.delete(url);
  await panel.stop();
}

const workingEndpoints = () => [...alive.values()].filter((panel) => !replaced.has(panel));

const endpointInUse = () => alive.get(run.state().endpoint) ?? [...alive.values()][0]!;

/** Each run gets its own modules, so that the timers of a killed one cannot reach the next host. */
async function startRun(options: HostOptions): Promise<void> {
  vi.resetModules();
  const { startPanelRun } = await import('./panel-run.ts');
  const BOOTSTRAP_URLS = urls.map((url) => url + bootstrapPath).join();
  const addresses = { API_URL: urls[0], SUBSCRIPTION_URL: urls[0], BOOTSTRAP_URLS };
  run = await startPanelRun({ ...options, brand: { ...panels[0]!.brand, ...addresses } });
}

async function signedInAccount(): Promise<Account | null> {
  const token = (await run.token()) ?? '';
  return data.sessions.get(token) ?? expiredSessions.get(token) ?? null;
}

async function order(number: number, isPaid: boolean): Promise<void> {
  const { orders, afterPayment } = run;
  const couponCode = `COUPON${number}`;
  data.coupons.push({ ...data.coupons[0]!, code: couponCode });
  // The account without a plan stays so.
  const mayPay = isPaid && Boolean((await signedInAccount())?.planId);
  const created = await orders.create({ planId: 1n, period: 'monthly', couponCode });
  if (!created?.ok) return;
  await (mayPay ? orders.checkout(created.value, '1').then(afterPayment) : orders.cancel(created.value));
}

/** Every write carries the payment's number or its order's, so two equal requests are a repetition. */
async function pay(): Promise<void> {
  const number = ++payments;
  for (const account of data.accounts) Object.assign(account, { commission: 1_000_000, balance: 100_000 });
  for (const each of data.orders) each.status = orderStatus.cancelled;
  await anyOf<() => Promise<unknown>>([
    () => order(number, true),
    () => order(number, true),
    () => order(number, false),
    () => run.service.transferCommissionToBalance(number / 100),
    () => run.service.withdrawCommission({ method: 'USDT', account: `wallet ${number}` }),
  ])();
}

/** The endpoint in use carries a write out, and then fails to say so. */
async function payAtDyingEndpoint(): Promise<void> {
  const panel = replaced.has(endpointInUse()) ? workingEndpoints()[0]! : endpointInUse();
  const how = anyOf(['silent', 'interrupted', 'server-error'] as const);
  // Half of the time an order is still created, so that its checkout or cancellation can fail.
  const paths = writePaths.slice(anyOf([0, 1]));
  for (const path of paths) panel.fail(path, how);
  const arrival = Promise.race(paths.map((path) => panel.arrival(path, panel.received(path).length + 1)));
  const payment = Promise.race([pay(), run.killed]);
  if (await Promise.race([arrival.then(() => true), payment])) {
    count('writes carried out without a usable response');
    if (how === 'silent') await stopEndpoint(panel);
  }
  await payment;
}

/** A move that decides who is signed in returns that account, or null for nobody. */
const moves = {
  async 'sign-in'() {
    const { session, subscription } = run;
    const account = anyOf(data.accounts);
    const outcome = await session.signIn(account.email, account.password);
    await subscription.sync();
    return outcome.$kind === 'signedIn' ? account : undefined;
  },
  async 'sign-out'() {
    expect(await run.session.signOut()).toMatchObject({ ok: true });
    return null;
  },
  async expiry() {
    for (const [token, account] of data.sessions) expiredSessions.set(token, account);
    data.sessions.clear();
    const result = await run.service.getSubscription();
    return !result.ok && result.error.$kind === 'XbUnauthorized' ? null : undefined;
  },
  async sync() {
    await Promise.all([run.subscription.sync({ force: true }), run.readNotices()]);
  },
  payment: pay,
  'payment at a dying endpoint': payAtDyingEndpoint,
  async 'dead endpoint'() {
    if (alive.size > 1) await stopEndpoint(endpointInUse());
  },
  async kill() {
    await run.kill();
    await startRun({ folder: run.host.folder });
  },
} satisfies Record<string, () => Promise<Account | null | void>>;

type Move = keyof typeof moves;

/** Each with about the number of calls that it makes to the host. */
const openings: [Move, number][] = [
  ['sign-in', 45],
  ['sign-in', 15],
  ['sign-out', 10],
  ['expiry', 10],
  ['sync', 15],
  ['sync', 15],
  ['payment', 3],
  ['payment', 5],
  ['payment at a dying endpoint', 3],
  ['payment at a dying endpoint', 6],
];
const interruptions = [null, null, 'sign-in', 'sign-out', 'expiry', 'dead endpoint', 'kill', 'kill'] as const;

/** Starts one move, and mostly another in the middle of it. */
async function takeStep(taken: string[]): Promise<void> {
  const [drawn, calls] = anyOf(openings);
  const opening = run.state().owner ? drawn : 'sign-in';
  const interruption = anyOf(interruptions);
  const place = 1 + Math.floor(random() * calls);
  taken.push(interruption ? `${opening} with ${interruption} at call ${place}` : opening);
  count(opening);

  const reached = run.afterCalls(place);
  const first = Promise.race([moves[opening](), run.killed]);
  const isInFlight = await Promise.race([reached.then(() => true), first.then(() => false)]);
  if (interruption) count(isInFlight ? `${interruption} during another move` : interruption);
  const outcomes = await Promise.all([first, interruption ? moves[interruption]() : undefined]);
  const expected = interruption === null || interruption === 'dead endpoint' ? outcomes[0] : outcomes[1];
  // The later move decides, except that an expiry and a sign-in can overtake each other.
  const isOpen = [opening, interruption].includes('expiry') && [opening, interruption].includes('sign-in');
  if (expected !== undefined && !isOpen) expect((await signedInAccount())?.email).toBe(expected?.email);
}

/** The files anywhere in the data folder that hold the subscription of one of these accounts. */
async function filesOf(accounts: readonly Account[]): Promise<string[]> {
  const { folder } = run.host;
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const found: string[] = [];
  for (const entry of entries.filter((each) => each.isFile())) {
    const path = join(entry.parentPath, entry.name);
    const content = await readFile(path);
    if (accounts.some((account) => content.includes(lineOf(account)))) found.push(relative(folder, path));
  }
  return found;
}

/** Returns what the app has stored, for the counts. */
async function expectOnlyOwnData(): Promise<string> {
  const { owner, isSyncing, lastSync } = run.state();
  const account = await signedInAccount();
  expect({ isSyncing, isSignedIn: owner !== null }).toEqual({ isSyncing: false, isSignedIn: !!account });
  expect(await filesOf(data.accounts.filter((each) => each !== account))).toEqual([]);
  const ownedKeys = (await run.preferenceKeys()).filter((key) => /_[0-9a-f]{8}$/.test(key));
  expect(ownedKeys.filter((key) => !key.endsWith(`_${owner}`))).toEqual([]);

  const { rows, files, index } = await run.storedProfiles();
  expect(index.map((row) => [row.profileId, row.owner])).toEqual(rows.map(({ id }) => [id, owner]));
  if (!account?.planId) {
    expect([rows, files]).toEqual([[], []]);
    return account ? 'steps that ended without a plan' : 'steps that ended signed out';
  }
  if (lastSync !== 'ok') return 'steps that ended with a failed sync';
  expect([rows.length, files]).toEqual([1, [subscriptionOf(account)]]);
  expect(await filesOf([account])).toContainEqual(expect.stringMatching(/config\.yaml$/));
  return "steps that ended with the account's profile";
}

/** Whatever the step has left of the endpoints, and also through a VPN whose only line is dead. */
async function expectVisiblePlan(): Promise<void> {
  const account = await signedInAccount();
  if (!account) return;
  if (workingEndpoints().length === 0) await startEndpoint(urls.find((url) => !alive.has(url))!);
  if (account.planId && random() < 0.5) await run.connect();
  if (run.state().isConnected) count('steps with a dead line');
  const subscription = await run.service.getSubscription();
  const planId = account.planId && BigInt(account.planId);
  expect(subscription).toMatchObject({ ok: true, value: { planId } });
}

const receivedWrites = () =>
  panels.flatMap(({ requests }) =>
    requests.filter(({ path }) => writePaths.includes(path)).map(({ path, text }) => `${path} ${text}`),
  );

function expectNoRepeatedWrite(): void {
  expect(receivedWrites().filter((write, place, all) => all.indexOf(write) !== place)).toEqual([]);
}

test(`accounts stay apart and writes single in ${steps} steps`, { timeout: steps * 60_000 }, async () => {
  while (urls.length < 3) urls.push(`http://localhost:${await freePort()}`);
  onTestFinished(async () => {
    await Promise.all([...alive.values()].map(stopEndpoint));
    await run.kill();
    await run.host.stop();
  });
  await reviveEndpoints();
  await startRun({});

  const taken: string[] = [];
  for (let step = 0; step < steps; step++) {
    try {
      await takeStep(taken);
      count(await vi.waitFor(expectOnlyOwnData, { interval: 20 }));
      await expectVisiblePlan();
      expectNoRepeatedWrite();
    } catch (error) {
      throw new Error(`Step ${step}, after ${taken.slice(-3).join('; ')}`, { cause: error });
    }
    await reviveEndpoints();
  }
  for (const write of receivedWrites()) count(`writes to ${write.split(' ')[0]}`);
  const lines = Object.entries(counts).map(([event, times]) => `${event}: ${times}`);
  console.log([`${steps} steps, ${receivedWrites().length} writes`, ...lines.toSorted()].join('\n  '));
  // An app that never stores a profile or sends a write would pass, too.
  if (steps < 100) return;
  expect(counts["steps that ended with the account's profile"]).toBeGreaterThan(steps / 5);
  expect(counts['writes carried out without a usable response']).toBeGreaterThan(steps / 25);
});
