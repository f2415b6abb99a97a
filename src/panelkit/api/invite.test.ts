/*
 * Runs the invite calls of the SDK against a test panel and checks both what the caller gets and
 * what the panel received or stored. The first tests follow the normal course: codes, commission,
 * transfer and withdrawal, with amounts in cents. The others make the panel reject, stall or
 * answer with odd data through `panel.fail` and `panel.respond`. They pin down which failures
 * return false, which throw, and that a code is not generated twice.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('invite codes and the commission they earned', async () => {
  const { invite } = connected.sdk;
  const info = await invite.getInviteInfo();
  // The last number of `stat` is the commission still available, 25,000 cents, which the transfer
  // test below draws on.
  expect(info).toMatchObject({ codes: [{ code: 'ANNA2024', pv: 7 }], stat: [1, 300, 0, 20, 25_000] });
  const code = await invite.generateInviteCode();
  // `generateInviteCode` returns the first code in the list, so a new code has to come before
  // ANNA2024.
  expect((await invite.getInviteInfo()).codes[0]?.code).toBe(code);
  // 300 is the 20 per cent rate from `stat` applied to an order of 1500.
  expect(await invite.getCommissionDetails(1, 50)).toMatchObject([{ getAmount: 300, orderAmount: 1500 }]);
  expect(connected.panel.requests.at(-1)?.query).toBe('?current=1&page_size=50');
});

test('commission is transferred to the balance or withdrawn', async () => {
  const { panel, sdk } = connected;
  const { invite } = sdk;
  const anna = panel.data.accounts[0]!;
  // The fraction is dropped, so 1250 cents move: commission falls from 25,000 to 23,750 and the
  // balance rises by the same 1250.
  expect(await invite.transferCommission(1250.9)).toBe(true);
  expect([anna.balance, anna.commission]).toEqual([2300, 23_750]);
  // An error status from the panel throws; only a rejection inside a 200 response returns false,
  // as the next test shows.
  await expect(invite.transferCommission(99_999)).rejects.toThrow('推广佣金余额不足');
  expect(await invite.getSystemConfig()).toMatchObject({ withdrawEnabled: true, currencySymbol: '¥' });
  const [method] = await invite.getWithdrawMethods();
  expect(await invite.withdrawCommission(method!, 'anna')).toBe(true);
  // The call names no amount: the panel withdraws all the commission that is left.
  expect(panel.data.withdrawals).toMatchObject([{ method: '支付宝', to: 'anna', amount: 23_750 }]);
});

test('a rejection in a 200 response returns false', async () => {
  const { panel, sdk } = connected;
  for (const path of ['transfer', 'ticket/withdraw']) panel.fail(`/api/v1/user/${path}`, 'rejection');
  expect(await sdk.invite.transferCommission(1)).toBe(false);
  expect(await sdk.invite.withdrawCommission('USDT', 'x')).toBe(false);
});

test('invalid arguments fail before anything is sent', async () => {
  const { panel, sdk } = connected;
  const { invite } = sdk;
  await expect(invite.transferCommission(0)).rejects.toThrow('amount must be positive (cents), got 0.0');
  await expect(invite.transferCommission(-12.5)).rejects.toThrow('got -12.5');
  // 0.5 passes the first check but truncates to 0, so the second check has to catch it.
  await expect(invite.transferCommission(0.5)).rejects.toThrow(
    'transfer amount must be positive (cents), got 0',
  );
  await expect(invite.withdrawCommission('', '')).rejects.toThrow('method cannot be empty');
  await expect(invite.withdrawCommission('USDT', '')).rejects.toThrow('account cannot be empty');
  expect(panel.requests).toEqual([]);
});

test('a code is not generated twice when fetching the list fails', async () => {
  const { panel, sdk } = connected;
  const save = '/api/v1/user/invite/save';
  panel.fail(save, 'silent');
  const code = sdk.invite.generateInviteCode();
  // The panel becomes unreachable between the two requests.
  await panel.arrival(save);
  // The save request has already arrived, so the new address affects only the list request that
  // follows it.
  sdk.updateBaseUrl('http://127.0.0.1:1');
  panel.release();
  // The list request itself never reached a panel, yet `neverSent` must be false, because the
  // whole call has already created a code.
  await expect(code).rejects.toMatchObject({ failure: 'unreachable', neverSent: false });
  expect(panel.received(save)).toHaveLength(1);
});

test.each([
  ['save', false, 'Generate invite code failed'],
  ['fetch', { codes: [], stat: [] }, 'No invite code found after generation'],
  [
    'fetch',
    { codes: [{}], stat: [] },
    'Generate invite code failed: codes.user_id: expected a number with all its digits',
  ],
])('generating a code fails when %s returns %j', async (path, data, message) => {
  // Only the path under test is overridden. In the `fetch` cases the save request still succeeds
  // first.
  connected.panel.respond(`/api/v1/user/invite/${path}`, 200, { status: 'success', data });
  await expect(connected.sdk.invite.generateInviteCode()).rejects.toThrow(message);
});

test('getInviteInfo wraps every failure in an ApiException', async () => {
  const { panel, sdk } = connected;
  panel.fail('/api/v1/user/invite/fetch', 'expired');
  // The 403 stays in the message, but the wrapper has no status code of its own. The prefix
  // appears once because `endpoint` passes an `XBoardException` on unchanged.
  await expect(sdk.invite.getInviteInfo()).rejects.toMatchObject({
    name: 'ApiException',
    statusCode: null,
    message: 'Fetch invite codes failed: XBoardException(403): 未登录或登陆已过期',
  });
});
