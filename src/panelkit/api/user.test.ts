/*
 * Checks how the account is read, from the test panel and from fixed responses, and that writing
 * it back restores the panel's format.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { UserModel } from './user.ts';

const connected = connectPanel('anna@example.com');

test('the account has balances in cents, limits and reminders', async () => {
  expect(await connected.sdk.user.getUserInfo()).toMatchObject({
    email: 'anna@example.com',
    balance: 1050,
    commissionBalance: 25_000,
    banned: false,
    remindExpire: true,
    remindTraffic: false,
    telegramId: '123456789',
    planId: 1n,
  });
});

/**
 * The two fields without a default. Either one missing fails the call.
 */
const named = { email: 'a@example.com', uuid: 'u' };
// A flag of 2 or '1' reads as false. The default does not step in for such a value, as
// `remindExpire` shows: it is true when absent.
test.each([
  [named, { transferEnable: 0, balance: 0, banned: false, remindExpire: true, avatarUrl: '' }],
  [
    { ...named, banned: 2, remind_expire: '1' },
    { banned: false, remindExpire: false },
  ],
  [null, 'User info response missing data field'],
  [{ email: 'a@example.com' }, '获取用户信息失败: uuid: this secret cannot be read'],
])('a response of %j', async (data, expected) => {
  connected.panel.respond('/api/v1/user/info', 200, { status: 'success', data });
  const result = connected.sdk.user.getUserInfo();
  if (typeof expected === 'string') await expect(result).rejects.toThrow(expected);
  else expect(await result).toMatchObject(expected);
});

test('the record is serialized in the panel’s format', () => {
  const sent = { email: 'a', banned: 1, created_at: 1_700_000_000, balance: 1050 };
  // Dates return to seconds and flags to 0 or 1. A date that was not sent is written as null.
  expect(UserModel.write(UserModel.read({ ...sent, uuid: 'u' }))).toMatchObject({
    ...sent,
    last_login_at: null,
  });
});
