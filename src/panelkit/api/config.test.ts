/*
 * Checks how the panel's public settings are read, first from the panel's own data and then from
 * responses that send the same fields in other formats.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel();

test('the public settings need no login', async () => {
  expect(await connected.sdk.config.getConfig()).toMatchObject({
    isEmailVerify: true,
    isInviteForce: false,
    emailWhitelistSuffix: ['example.com', 'example.org'],
    appUrl: connected.panel.url,
    recaptchaV3ScoreThreshold: 0.5,
  });
});

test('flags and e-mail domains are accepted in several formats', async () => {
  const { panel, sdk } = connected;
  const respondWith = (data: object) => {
    panel.respond('/api/v1/guest/comm/config', 200, { status: 'success', data });
    return sdk.config.getConfig();
  };
  // Letter case does not matter, but the whole text has to match, so '11' is off. An unsuitable
  // type such as a list also reads as off instead of failing.
  for (const [sent, isOn] of [
    [1, true],
    ['1', true],
    ['TRUE', true],
    [true, true],
    [0, false],
    ['yes', false],
    ['11', false],
    [[], false],
  ])
    expect(await respondWith({ is_captcha: sent })).toMatchObject({ isCaptcha: isOn });
  expect(await respondWith({ email_whitelist_suffix: 0 })).toMatchObject({ emailWhitelistSuffix: [] });
  expect(await respondWith({ email_whitelist_suffix: ['a', 163] })).toMatchObject({
    emailWhitelistSuffix: ['a', '163'],
  });
  // Text is strict, unlike flags: a number fails the whole call, and the error names the field.
  await expect(respondWith({ app_url: 5 })).rejects.toThrow('获取配置失败: app_url: expected a string');
});
