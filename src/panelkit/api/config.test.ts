import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel();

test('anybody can read the public settings', async () => {
  expect(await connected.sdk.config.getConfig()).toMatchObject({
    isEmailVerify: true,
    isInviteForce: false,
    emailWhitelistSuffix: ['example.com', 'example.org'],
    appUrl: connected.panel.url,
    recaptchaV3ScoreThreshold: 0.5,
  });
});

test('switches and e-mail domains come in several forms', async () => {
  const { panel, sdk } = connected;
  const answer = (data: object) => {
    panel.answer('/api/v1/guest/comm/config', 200, { status: 'success', data });
    return sdk.config.getConfig();
  };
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
    expect(await answer({ is_captcha: sent })).toMatchObject({ isCaptcha: isOn });
  expect(await answer({ email_whitelist_suffix: 0 })).toMatchObject({ emailWhitelistSuffix: [] });
  expect(await answer({ email_whitelist_suffix: ['a', 163] })).toMatchObject({
    emailWhitelistSuffix: ['a', '163'],
  });
  await expect(answer({ app_url: 5 })).rejects.toThrow('获取配置失败: app_url: expected a text');
});
