/*
 * Exercises the SDK's start-up, request timeouts and log hook through a fake HTTP side, so the
 * checks rest on what `send` receives and returns. The shared options carry a `send` that rejects,
 * as nothing should be sent at the start; tests that make requests replace it. Each test builds
 * its own XBoardSDK, while the in-memory token storage is shared.
 */
import { expect, test, vi } from 'vitest';
import { XBoardSDK, type SdkOptions } from './sdk.ts';
import { MemoryTokenStorage } from './token-storage.ts';

const options: SdkOptions = {
  baseUrl: 'https://panel.example/',
  storage: new MemoryTokenStorage(),
  http: () => ({ send: () => Promise.reject(new Error('Nothing is sent at the start')) }),
};

test('the SDK throws before initialize, and only the first successful initialize applies', async () => {
  const sdk = new XBoardSDK();
  expect(() => sdk.order).toThrow('XBoardSDK is not initialized. Call initialize() first.');
  // A failed call leaves the SDK free to be initialized again, which the next step relies on.
  await expect(sdk.initialize({ ...options, baseUrl: '' })).rejects.toThrow('Base URL cannot be empty');
  // The second call finds the first still pending and gets the same promise, so its URL is
  // ignored, as is the third one after success.
  await Promise.all([
    sdk.initialize(options),
    sdk.initialize({ ...options, baseUrl: 'https://other.example' }),
  ]);
  await sdk.initialize({ ...options, baseUrl: 'https://third.example' });
  expect(sdk.httpService.baseUrl).toBe('https://panel.example');
});

test('a response may pause for five seconds, but for fifteen if the request is sent only once', async () => {
  const sdk = new XBoardSDK();
  // An empty JSON object is answer enough for the three calls below.
  const send = vi.fn(async () => ({ status: 200, text: async () => '{}' }));
  await sdk.initialize({ ...options, http: () => ({ send }) });
  await sdk.config.getConfig();
  expect(send.mock.lastCall).toMatchObject([
    {
      timeouts: { connect: 5000, send: 5000, idle: 5000, total: 0, trickle: 10_000 },
      hasOwnConnection: false,
    },
  ]);
  await sdk.auth.login('anna@example.com', 'password');
  expect(send.mock.lastCall).toMatchObject([{ timeouts: { idle: 5000 }, hasOwnConnection: false }]);
  await sdk.auth.register('anna@example.com', 'password');
  expect(send.mock.lastCall).toMatchObject([{ timeouts: { idle: 15_000 }, hasOwnConnection: true }]);
});

test('a throwing log hook does not fail the request', async () => {
  const sdk = new XBoardSDK();
  const onLog = () => {
    throw new Error('hook');
  };
  const response = { status: 200, text: async () => '{"status":"success","data":{"logo":"x"}}' };
  await sdk.initialize({ ...options, http: () => ({ send: async () => response }), logging: { onLog } });
  expect(await sdk.config.getConfig()).toMatchObject({ logo: 'x' });
});
