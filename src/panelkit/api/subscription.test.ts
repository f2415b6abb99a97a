/*
 * Checks how the subscription is read from the test panel and from fixed responses, and that a
 * failed request is not repeated.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('the subscription has its URL, plan, traffic and dates', async () => {
  const { panel, sdk } = connected;
  const [anna] = panel.data.accounts;
  const subscription = await sdk.subscription.getSubscription();
  // The panel keeps the expiry in seconds and the SDK gives microseconds, hence the factor 1e6.
  expect(subscription).toMatchObject({
    plan: { id: 1n, name: '标准套餐' },
    u: 2 ** 30,
    transferEnable: 100 * 2 ** 30,
    expiredAt: { us: anna!.expiredAt! * 1e6, utc: false },
    deviceLimit: null,
  });
  expect(await sdk.subscription.getSubscribeUrl()).toBe(`${panel.url}/s/${anna!.subscribeToken}`);
});

test('the request is never retried', async () => {
  const { panel, sdk, pauses } = connected;
  // Fails one time, so a second attempt would get through. The 502 reaching the caller and the
  // empty list of pauses show that there was none.
  panel.fail('/api/v1/user/getSubscribe', 'server-error', 1);
  await expect(sdk.subscription.getSubscription()).rejects.toMatchObject({ statusCode: 502 });
  expect(pauses).toEqual([]);
});

// An empty object is a valid subscription with null fields, while a list is refused. Fractions are
// cut off, as 1.9 to 1, and an expiry of 0 is the date 1970, not null.
test.each([
  [{}, { subscribeUrl: null, plan: null, expiredAt: null }],
  [
    { u: 1.9, expired_at: 0 },
    { u: 1, expiredAt: { us: 0 } },
  ],
  [[], 'Subscription response data field is not an object (possibly hook-modified or banned user response)'],
  [{ u: '1' }, 'Get subscription failed: u: expected a number'],
  [{ plan: { price: 'x' } }, 'Get subscription failed: plan.price: expected a number'],
  [{ expired_at: 1e13 }, 'Get subscription failed: expired_at: expected a date'],
])('a response of %j', async (data, expected) => {
  connected.panel.respond('/api/v1/user/getSubscribe', 200, { status: 'success', data });
  const result = connected.sdk.subscription.getSubscription();
  if (typeof expected === 'string') await expect(result).rejects.toThrow(expected);
  else expect(await result).toMatchObject(expected);
});
