/** Fuzzes the panel's responses: each call must return a valid record or throw an SDK exception. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPanel, type Panel } from '../../../testing/panel/start-panel.ts';
import { randomFrom } from '../../../testing/random.ts';
import { parseJson, writeJson } from '../../../values/exact-json.ts';
import { textOf } from '../../../values/record.ts';
import { XBoardException } from '../exceptions.ts';
import { XBoardSDK } from '../sdk.ts';
import { MemoryTokenStorage } from '../token-storage.ts';

/** Real responses to mutate, by path. */
const responses = new Map<string, string>();
let panel: Panel;
let sdk: XBoardSDK;
/**
 * The fake transport calls this whenever a body is read, so a test changes what the SDK receives
 * by assigning a new function.
 */
let corrupt = (text: string) => text;

beforeAll(async () => {
  panel = await startPanel();
  sdk = new XBoardSDK();
  await sdk.initialize({
    baseUrl: panel.url,
    storage: new MemoryTokenStorage(),
    http: () => ({
      async send({ url, method, headers, body }) {
        const key = new URL(url).pathname;
        // The first request to a path goes to the real panel; later ones replay the recorded text.
        // The key leaves out the query, so calls that differ only there share one recording.
        if (!responses.has(key)) {
          const response = await fetch(url, {
            method,
            headers: Object.fromEntries(headers),
            body: body as string | null,
          });
          responses.set(key, await response.text());
        }
        // The status is 200 whatever the panel answered, so the SDK has to judge the body itself.
        return { status: 200, text: async () => corrupt(responses.get(key)!) };
      },
    }),
  });
  const login = await sdk.auth.login('anna@example.com', 'password');
  if (login.ok) await sdk.saveTokenForSession(login.value, 0);
  // The variable is declared further down, which works because this hook runs only after the whole
  // module has been evaluated.
  tradeNo = await sdk.order.createOrder(1n, 'year_price');
});
afterAll(() => panel.stop());

let tradeNo = '';
/**
 * These are functions rather than promises, so `tradeNo` is read when a call runs, after
 * `beforeAll` has set it.
 */
const calls: Record<string, () => Promise<unknown>> = {
  login: () => sdk.auth.login('anna@example.com', 'password'),
  subscription: () => sdk.subscription.getSubscription(),
  user: () => sdk.user.getUserInfo(),
  config: () => sdk.config.getConfig(),
  version: () => sdk.appVersion.checkUpdate('android', 'arm64-v8a', 1),
  notices: () => sdk.notice.getNotices(1),
  catalogue: () => sdk.knowledge.getCatalog(),
  article: () => sdk.knowledge.getArticle(1n),
  'share link': () => sdk.shareLink.getShareLink(),
  plans: () => sdk.plan.getPlans(),
  orders: () => sdk.order.getOrders(1, 20),
  order: () => sdk.order.getOrder(tradeNo),
  coupon: () => sdk.order.checkCoupon('HALF', 1n, 'monthly'),
  'payment methods': () => sdk.payment.getPaymentMethods(),
  checkout: () => sdk.payment.checkout(tradeNo, '1'),
  invites: () => sdk.invite.getInviteInfo(),
  commission: () => sdk.invite.getCommissionDetails(1, 50),
  'withdraw methods': () => sdk.invite.getWithdrawMethods(),
};

test.each(Object.entries(calls))('%s', async (_name, call) => {
  // Removes the mutation that the previous test left behind. The intact call must succeed, and it
  // records the real response before the seeds start.
  corrupt = (text) => text;
  await call();
  const outcomes = new Set<string>();
  for (let seed = 0; seed < 400; seed += 1) {
    // The generator is created anew for each body, so a seed that fails can be replayed by itself.
    // Reading and writing with the exact JSON functions lets big integers pass through.
    corrupt = (text) => writeJson(corrupted(parseJson(text), randomFrom(seed)));
    // A rejection becomes an ordinary value, so records and failures go through the same checks
    // below.
    const outcome = await call().catch((error: unknown) => error);
    const isFailure = outcome instanceof Error;
    outcomes.add(isFailure ? 'failure' : 'record');
    if (isFailure) expect(outcome, `seed ${seed}`).toBeInstanceOf(XBoardException);
    // The class check alone is not enough: `endpoint` wraps unexpected errors in an
    // `ApiException`, and a programming error would show only in the message text.
    expect(isFailure ? String(outcome) : textOf(outcome), `seed ${seed}`).not.toMatch(/TypeError|RangeError/);
    expect(holes(outcome), `seed ${seed}`).toEqual([]);
  }
  // Without this, a call that rejected every mutated response would pass.
  expect(outcomes).toContain('record');
});

const oddities = [
  undefined,
  null,
  'text',
  '',
  '7',
  7,
  -1.5,
  1e300,
  2n ** 63n,
  true,
  [],
  {},
  [null],
  { data: [7] },
];

/** Returns a copy with one value at any depth replaced, removed or added. */
function corrupted(json: unknown, random: () => number): unknown {
  // The list must not be empty. That holds for both uses, because empty objects and arrays count
  // as leaves and are replaced before a key is picked.
  const any = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)]!;
  const isLeaf = typeof json !== 'object' || json === null || Object.keys(json).length === 0;
  // At each level a container has a one in ten chance of being replaced whole; otherwise the walk
  // goes one level deeper.
  if (isLeaf || random() < 0.1) return any(oddities);
  const copy = (Array.isArray(json) ? [...json] : { ...json }) as Record<string, unknown>;
  const key = any(Object.keys(json));
  copy[key] = corrupted(copy[key], random);
  // Each object on the path also gains a key that no model knows, which reading has to tolerate.
  if (!Array.isArray(json)) copy.unknownKey = any(oddities);
  return copy;
}

/** The paths at which a record holds undefined or NaN. */
function holes(value: unknown, path = ''): string[] {
  // `Number.isNaN` does not convert its argument, so text is never reported as a hole.
  if (value === undefined || Number.isNaN(value)) return [path];
  if (typeof value !== 'object' || value === null) return [];
  // Paths start with a dot: `{ items: [{ total: NaN }] }` gives `.items.0.total`.
  return Object.entries(value).flatMap(([key, part]) => holes(part, `${path}.${key}`));
}
