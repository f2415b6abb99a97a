/*
 * Runs the sample provider in a real host and checks what its data file keeps. Each test starts a
 * host, kills it and starts another in the same folder, once with the file intact and once with it
 * cut short. The calls go over HTTP to the address that the host reports, as the app's would.
 */
import { readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost } from '../testing/start-host.ts';

/**
 * Passing the folder of an earlier host reuses its data. The host is stopped even when an
 * expectation fails.
 */
async function startSample(folder?: string) {
  const host = await startHost({ brand: 'sample', ...(folder && { folder }) });
  onTestFinished(() => host.stop());
  // Sends a POST if there is a body, otherwise a GET, and returns only the `data` field of the
  // response.
  const call = async <T>(path: string, login = '', body?: object) => {
    const response = await fetch(`${host.facts.brand?.API_URL}/api/v1/${path}`, {
      headers: { Authorization: login, 'Content-Type': 'application/json' },
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    });
    return ((await response.json()) as { data: T }).data;
  };
  return { host, call };
}

test('the printed account, its login, its order and the key survive a killed host', async () => {
  const first = await startSample();
  // The credentials are known only from the host's output; without that line the destructuring
  // throws and the test fails.
  const [, email, password] = /plan: (\S+), password: (\S+)/.exec(first.host.output())!;
  const login = await first.call<{ auth_data: string }>('passport/auth/login', '', { email, password });
  const order = { plan_id: 1, period: 'month_price' };
  const tradeNo = await first.call('user/order/save', login.auth_data, order);
  // Killed, not stopped, so only what is already on disk survives.
  await first.host.kill();

  const { host, call } = await startSample(first.host.folder);
  expect(host.facts.brand?.BOOTSTRAP_KEY).toBe(first.host.facts.brand?.BOOTSTRAP_KEY);
  // The refund reaches the account only if the stored order refers to it again.
  expect(await call('user/order/cancel', login.auth_data, { trade_no: tradeNo })).toBe(true);
  // The order cost 1500 and took the whole balance of 1050, which is back only if the refund
  // worked.
  expect(await call('user/info', login.auth_data)).toMatchObject({ email, balance: 1050 });
  // The mask removes the file type and leaves the permissions: only the owner may read and write
  // the key.
  expect((await stat(join(host.folder, 'sample/provider.json'))).mode & 0o777).toBe(0o600);

  const other = await startSample();
  expect(other.host.facts.brand?.BOOTSTRAP_KEY).not.toBe(host.facts.brand?.BOOTSTRAP_KEY);
});

test('a corrupt data file stops the start and is left as it is', async () => {
  const { host } = await startSample();
  await host.kill();
  const file = join(host.folder, 'sample/provider.json');
  // JSON that breaks off in the middle, so parsing it throws.
  await writeFile(file, '{"accounts":');
  await expect(startSample(host.folder)).rejects.toThrow(/provider\.json is corrupt/);
  expect(await readFile(file, 'utf8')).toBe('{"accounts":');
});
