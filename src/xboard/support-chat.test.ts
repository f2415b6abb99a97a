/*
 * Drives the support chat through a real connection to a test host, with `bridge.invoke` wrapped
 * so that method names are recorded and chosen methods can be made to fail. Each test starts its
 * own host and store through `startChat`, then calls `open` and `resetSession`. The outcome is
 * read from the returned failure code, from the recorded calls, or from the facts that the host
 * lists on its phone page.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { connectHost } from '../../testing/start-host.ts';
import { fromMilliseconds } from '../../values/time.ts';
import { newStore } from '../common/atoms.ts';
import type { XbDomainSubscription } from './panel/models.ts';
import { supportChatProvider } from './support-chat.ts';

const subscription: XbDomainSubscription = {
  email: 'anna@example.com',
  uuid: '',
  planId: 1n,
  planName: '<b>Pro</b>',
  totalBytes: 2 ** 31,
  usedBytes: 2 ** 29,
  expiredAt: fromMilliseconds(new Date(2030, 2, 4).getTime()),
  nextResetAt: null,
  resetDay: null,
};
const always = () => true;
/**
 * Bound before any test installs its spy, so that the spy can forward to the real method instead
 * of calling itself.
 */
const invoke = bridge.invoke.bind(bridge);

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Methods that are put into `failing` reject with the given message; all others reach the host. */
async function startChat(websiteId = 'site') {
  const host = await connectHost({ brand: { CRISP_WEBSITE_ID: websiteId } });
  onTestFinished(() => host.stop());
  const failing = new Map<string, string>();
  const calls: string[] = [];
  vi.spyOn(bridge, 'invoke').mockImplementation(async (channel, method, argument) => {
    calls.push(method);
    if (failing.has(method)) throw new Error(failing.get(method));
    return invoke(channel, method, argument);
  });
  // The facts come back in page order and still escaped, which is why a plan named `<b>Pro</b>` is
  // expected with `&#60;` and `&#62;`.
  const shownFacts = async () => {
    const page = await (await fetch(`${host.address}/phone`)).text();
    return [...page.matchAll(/<li>(.*?)<\/li>/g)].map(([, fact]) => fact);
  };
  return { chat: newStore().get(supportChatProvider), failing, calls, shownFacts };
}

test("two taps open one chat with the account's facts, and a reset forgets them", async () => {
  const { chat, calls, shownFacts } = await startChat();
  // Both calls are made before either is awaited, so the second joins the first and its null
  // subscription is ignored: the facts below are those of the first caller.
  expect(await Promise.all([chat.open(subscription, always), chat.open(null, always)])).toEqual([null, null]);
  expect(calls.filter((method) => method === 'openCrispChat')).toHaveLength(1);
  expect((await shownFacts()).slice(1)).toEqual([
    'Email: anna@example.com',
    'Plan: &#60;b&#62;Pro&#60;/b&#62;',
    'Expires: 2030-03-04',
    'Traffic: 1.50 GB',
  ]);

  // 4 GiB used of 2 GiB would leave a negative rest, which has to show as 0.00.
  await chat.open({ ...subscription, planName: null, expiredAt: null, usedBytes: 2 ** 32 }, always);
  expect((await shownFacts()).slice(2)).toEqual(['Plan: 未订阅套餐', 'Expires: 无限期', 'Traffic: 0.00 GB']);
  await chat.resetSession();
  expect(await shownFacts()).toEqual([]);
});

test('without a website id the client is never called', async () => {
  const { chat, calls } = await startChat(' ');
  await chat.resetSession();
  expect([await chat.open(null, always), calls]).toEqual(['notConfigured', []]);
});

test('each step has its own failure, and a failed reset is repeated before the next open', async () => {
  const { chat, failing } = await startChat();
  for (const [method, failure] of [
    ['resetCrispChatSession', 'resetFailed'],
    ['openCrispChat', 'startupFailed'],
    ['getSessionIdentifier', 'sessionNotReady'],
    ['setSessionString', 'sessionDataFailed'],
  ] as const) {
    // In the first round the reset itself fails without rejecting, and `open` reports it when it
    // tries the reset again. In the later rounds the reset succeeds, so `open` gets as far as the
    // broken step.
    failing.set(method, 'broken');
    await chat.resetSession();
    expect(await chat.open(subscription, always)).toBe(failure);
    failing.clear();
  }
});

test('the wait for a session ends after 15 seconds, or at once with a reset', async () => {
  const { chat, failing, calls, shownFacts } = await startChat();
  // `setImmediate` stays real, so that `waiting` can let the bridge's traffic proceed while the
  // clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  failing.set('getSessionIdentifier', 'NO_SESSION');
  const waiting = async () => {
    calls.length = 0;
    const result = chat.open(subscription, always);
    while (!calls.includes('getSessionIdentifier')) await new Promise(setImmediate);
    // Wrapped in an object, because an async function that returned the promise itself would not
    // resolve until the chat had finished.
    return { result };
  };

  const late = await waiting();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await late.result).toBe('sessionNotReady');

  const overtaken = await waiting();
  // No time is advanced here: only the abort can end the wait, and the reset is queued behind that
  // open.
  await chat.resetSession();
  expect(await overtaken.result).toBe('cancelled');
  vi.useRealTimers();
  expect(await shownFacts()).toEqual([]);
});
