/*
 * Feeds fixed responses to the guest route for share links and checks which ones read as a link,
 * as sharing disabled, or as an error.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel();

// The settings may be wrapped in a further `data`, but an outer `enabled` wins over a wrapped one.
// Null and a list give the defaults.
test.each([
  [
    { enabled: true, primary_url: 'https://a.example' },
    { enabled: true, primaryUrl: 'https://a.example' },
  ],
  [{ data: { enabled: true } }, { enabled: true, backupUrl: '' }],
  [{ enabled: false, data: { enabled: true } }, { enabled: false }],
  [null, { enabled: false, primaryUrl: '', backupUrl: '' }],
  [[], { enabled: false }],
])('a response of %j', async (data, expected) => {
  connected.panel.respond('/api/v1/guest/share/url', 200, { status: 'success', data });
  expect(await connected.sdk.shareLink.getShareLink()).toMatchObject(expected);
});

test('a malformed response fails with the field’s name', async () => {
  connected.panel.respond('/api/v1/guest/share/url', 200, { status: 'success', data: { enabled: 1 } });
  await expect(connected.sdk.shareLink.getShareLink()).rejects.toThrow(
    '获取分享地址失败: enabled: expected true or false',
  );
});
