/** Feeds the responses in docs/panel-api.md to the SDK. */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { panelRoutes } from '../../sample/panel-api.ts';
import { updateRoutes } from '../../sample/updates.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { XBoardSDK } from './sdk.ts';
import { MemoryTokenStorage } from './token-storage.ts';

/**
 * One section of the page, which describes one call.
 */
interface Documented {
  method: string;
  /** With its query. */
  path: string;
  /** The JSON examples, the response last. */
  examples: string[];
  /** The fields without which the call fails, or 'all of them'. */
  needed: string;
}

/**
 * The text before the first heading of this level describes the common form of responses. What
 * follows is one section for each call.
 */
const [commonForm = '', ...sections] = readFileSync('docs/panel-api.md', 'utf8').split(/^### /m);
/**
 * The match is lazy, so it ends at the nearest closing fence and neighbouring examples stay
 * separate.
 */
const examplesIn = (text: string) => [...text.matchAll(/```json\n(.*?)```/gs)].map((match) => match[1]!);
/**
 * Keyed by method and path without the query, the form that `calls` and the sample's routes use as
 * well. A second section for the same route would replace the first.
 */
const documented = new Map(
  sections.map((section): [string, Documented] => {
    const [, method = '', path = ''] = /^`(\w+) (\S+)`/.exec(section) ?? [];
    // The list has to stand on one line that starts with "Needed" and ends with a full stop.
    // Without such a line no field counts as needed.
    const needed = /^Needed[^:]*: (.*)\.$/m.exec(section)?.[1] ?? '';
    return [`${method} ${path.replace(/\?.*/, '')}`, { method, path, examples: examplesIn(section), needed }];
  }),
);

/**
 * This and the order number must equal those in the page's examples, because the requests are
 * compared with them.
 */
const email = 'boris@example.com';
const tradeNo = '20261227000001';
/**
 * The shape in which some of the auth calls report success, in place of a bare value.
 */
const ok = (value: unknown) => ({ ok: true, value });

/** Each call with the arguments of its example, and what the SDK reads in the response. */
const calls: Record<string, [call: (sdk: XBoardSDK) => Promise<unknown>, result: unknown]> = {
  'POST /api/v1/passport/auth/login': [
    ({ auth }) => auth.login('anna@example.com', 'password'),
    ok('Bearer 2f1c9b7e4d'),
  ],
  'POST /api/v1/passport/comm/sendEmailVerify': [({ auth }) => auth.sendEmailVerifyCode(email), ok(true)],
  'POST /api/v1/passport/auth/register': [
    ({ auth }) => auth.register(email, 'password', '123456'),
    ok(false),
  ],
  'POST /api/v1/passport/auth/forget': [
    ({ auth }) => auth.resetPassword(email, '123456', 'new password'),
    true,
  ],
  'GET /api/v1/user/info': [
    ({ user }) => user.getUserInfo(),
    { email: 'anna@example.com', balance: 1050, commissionBalance: 25_000 },
  ],
  'GET /api/v1/guest/comm/config': [
    ({ config }) => config.getConfig(),
    { emailWhitelistSuffix: ['example.com'], appUrl: 'https://www.example.com' },
  ],
  'GET /api/v1/guest/share/url': [
    ({ shareLink }) => shareLink.getShareLink(),
    {
      enabled: true,
      primaryUrl: 'https://www.example.com/download',
      backupUrl: 'https://mirror.example/download',
    },
  ],
  'GET /api/v1/guest/app/version': [
    ({ appVersion }) => appVersion.checkUpdate('android', 'arm64-v8a', 32),
    null,
  ],
  'GET /api/v1/user/getSubscribe': [
    ({ subscription }) => subscription.getSubscription(),
    {
      subscribeUrl: 'https://lines.example/s/7d1f0c52ab',
      plan: { name: '标准套餐' },
      planId: 1n,
      resetDay: 10,
    },
  ],
  'GET /api/v1/user/plan/fetch': [
    ({ plan }) => plan.getPlans(),
    [{ id: 1n, transferEnable: 100, monthPrice: 15, yearPrice: 150, resetPrice: 5, onetimePrice: null }],
  ],
  'POST /api/v1/user/coupon/check': [
    ({ order }) => order.checkCoupon('HALF', 1n, 'monthly'),
    { type: 2, value: 50 },
  ],
  'POST /api/v1/user/order/save': [({ order }) => order.createOrder(1n, 'month_price', 'HALF'), tradeNo],
  'GET /api/v1/user/order/detail': [
    ({ order }) => order.getOrder(tradeNo),
    { tradeNo, status: 0, totalAmount: 750, discountAmount: 750, orderPlan: { name: '标准套餐' } },
  ],
  'GET /api/v1/user/order/fetch': [
    ({ order }) => order.fetchAllOrders(),
    [{ tradeNo, period: 'month_price' }],
  ],
  'GET /api/v1/user/order/getPaymentMethod': [
    ({ payment }) => payment.getPaymentMethods(),
    [{ id: '2', name: '网页支付', handlingFeePercent: 2.5 }],
  ],
  'POST /api/v1/user/order/checkout': [
    ({ payment }) => payment.checkout(tradeNo, '2'),
    { $kind: 'CheckoutRedirect', url: 'https://pay.example/20261227000001' },
  ],
  'POST /api/v1/user/order/cancel': [({ order }) => order.cancelOrder(tradeNo), true],
  'GET /api/v1/user/notice/fetch': [({ notice }) => notice.getNotices(1), [{ title: '欢迎', show: true }]],
  'GET /api/v1/user/knowledge/list': [({ knowledge }) => knowledge.getCatalog(), [{ title: '安卓教程' }]],
  'GET /api/v1/user/knowledge/fetch': [
    ({ knowledge }) => knowledge.getArticle(1n),
    { body: '<h2>三步连接</h2>' },
  ],
  'GET /api/v1/user/invite/fetch': [
    ({ invite }) => invite.getInviteInfo(),
    { codes: [{ code: 'ANNA2024' }], stat: [1, 300, 0, 20] },
  ],
  'GET /api/v1/user/invite/save': [({ invite }) => invite.generateInviteCode(), 'ANNA2024'],
  'GET /api/v1/user/invite/details': [
    ({ invite }) => invite.getCommissionDetails(1, 50),
    [{ getAmount: 300 }],
  ],
  'GET /api/v1/user/comm/config': [
    ({ invite }) => invite.getSystemConfig(),
    { withdrawMethods: ['支付宝', 'USDT'], withdrawEnabled: true },
  ],
  'POST /api/v1/user/ticket/withdraw': [({ invite }) => invite.withdrawCommission('USDT', 'anna'), true],
  'POST /api/v1/user/transfer': [({ invite }) => invite.transferCommission(1000), true],
};

test('every call is documented', () => {
  // A new route in the sample needs both a section in the page and an entry in `calls`. Sorting
  // makes the comparison independent of their order.
  const routes = [...Object.keys(panelRoutes), ...Object.keys(updateRoutes)];
  const apiCalls = routes.filter((route) => route.includes('/api/v1/')).sort();
  expect([...documented.keys()].sort()).toEqual(apiCalls);
  expect(Object.keys(calls).sort()).toEqual(apiCalls);
});

/** Responds with the page's examples, except to `changed`. */
async function startSdk(changed?: { route: string; response: unknown; status?: number }) {
  const sent: { method: string; path: string; body: unknown }[] = [];
  const misfits: string[] = [];
  // A new SDK with its own storage for each start, so that no token or earlier response carries
  // over between the many runs.
  const sdk = new XBoardSDK();
  await sdk.initialize({
    baseUrl: 'https://panel.example',
    storage: new MemoryTokenStorage(),
    logging: { onMisfit: (message) => misfits.push(message) },
    // Takes the place of the network: it records the request and answers at once from the page.
    http: () => ({
      async send({ method, url, body }) {
        const { pathname, search } = new URL(url);
        const route = `${method} ${pathname}`;
        sent.push({ method, path: pathname + search, body });
        // Without `changed` this compares with undefined, and the documented example is sent.
        if (route === changed?.route)
          return { status: changed.status ?? 200, text: async () => writeJson(changed.response) };
        // The example goes out as its original text, so the SDK parses exactly what the page
        // shows.
        return { status: 200, text: async () => documented.get(route)!.examples.at(-1)! };
      },
    }),
  });
  return { sdk, sent, misfits };
}

test.each(Object.entries(calls))('%s', async (route, [call, result]) => {
  const { method, path, examples, needed } = documented.get(route)!;
  const { sdk, sent } = await startSdk();
  const actual = await call(sdk);
  // An object lists just the fields of interest, while true, null or a string must be the entire
  // result.
  if (typeof result === 'object' && result !== null) expect(actual).toMatchObject(result);
  else expect(actual).toBe(result);
  // With two or more examples the first is the request body. Parsing and writing it again removes
  // the page's line breaks and spaces, so it can equal the text that the SDK sends.
  const request = examples.length > 1 ? writeJson(parseJson(examples[0]!)) : null;
  expect(sent[0]).toEqual({ method, path, body: request });

  const response = parseJson(examples.at(-1)!) as { data: unknown };
  // Repeats the call with altered data and returns the first reported misfit, or null if the data
  // was accepted. On the way it checks that a misfit is reported exactly when the call fails.
  const misfitOf = async (data: unknown) => {
    const { sdk: other, misfits } = await startSdk({ route, response: { ...response, data } });
    // Some calls reject and others resolve with `ok` false. Turning a rejection into the same
    // shape lets one test below cover both.
    const value = await call(other).catch(() => ({ ok: false }));
    const hasFailed = value instanceof Object && 'ok' in value && !value.ok;
    expect(misfits.length > 0).toBe(hasFailed);
    return misfits[0] ?? null;
  };
  for (const { field, without, mistyped } of changesIn(response.data)) {
    // Exactly the fields that are said to be needed are.
    const isNeeded = needed.includes(`\`${field}\``) || needed === 'all of them';
    // The backticks in the search keep `plan` from being found within `plan_id`. The field is
    // passed along so that a failure names it.
    expect((await misfitOf(without)) !== null, field).toBe(isNeeded);
    // A value of another type is converted, or its field is named without the content.
    const misfit = await misfitOf(mistyped);
    // No misfit is fine here: it means that the value was converted or the field is not read.
    if (misfit) expect(misfit).toMatch(misfitIn(route, field));
  }
});

/**
 * `\D+` allows no digit in the reason. The wrong values consist of digits, so a message that
 * quoted one would fail the match.
 */
const misfitIn = (route: string, field: string) =>
  new RegExp(`^The response to ${route} cannot be used \\(${field}: \\D+\\)$`);

/**
 * One field with its two altered forms, both of which are copies of the complete data and not just
 * of the field.
 */
interface Change {
  /** Its path, without positions in lists. */
  field: string;
  without: unknown;
  mistyped: unknown;
}

/** Copies of a response's data for each of its fields, at any depth. */
function* changesIn(json: unknown, path: readonly string[] = []): Generator<Change> {
  // Plain values and null have no fields, which ends the recursion.
  if (typeof json !== 'object' || json === null) return;
  for (const [key, value] of Object.entries(json)) {
    const replace = (part: unknown) =>
      Array.isArray(json) ? json.with(Number(key), part) : { ...json, [key]: part };
    // Other keys are positions and the names of categories.
    const isField = /^[a-z]/.test(key);
    // The position is left out, so the name of each plan in a list is `name`. In `stat: [1, 300,
    // 0, 20]` the numbers yield no change of their own, but the list as a whole does.
    const here = isField ? [...path, key] : path;
    // Text becomes a number, and anything else, lists and objects included, becomes text.
    const mistyped = replace(typeof value === 'string' ? 123_456 : '123456');
    if (isField) yield { field: here.join('.'), without: replace(undefined), mistyped };
    // Puts each inner change back into its surroundings on the way out. In { plan: { name: 'x' }
    // }, the wrong type for `plan.name` comes out as { plan: { name: 123456 } }.
    for (const change of changesIn(value, here))
      yield { ...change, without: replace(change.without), mistyped: replace(change.mistyped) };
  }
}

test('a rejection in the common form', async () => {
  // The second example before the first section is the rejection. The first is skipped.
  const [, rejection] = examplesIn(commonForm).map((example) => parseJson(example));
  const { sdk } = await startSdk({
    route: 'POST /api/v1/user/order/cancel',
    response: rejection,
    status: 400,
  });
  // The panel's own text must reach the caller unchanged, apart from the exception's message.
  await expect(sdk.order.cancelOrder(tradeNo)).rejects.toMatchObject({
    name: 'ApiException',
    panelWords: '该订阅已售罄，请更换其它订阅',
  });
});
