import { resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fetchBy, startSite } from '../../testing/servers.ts';
import { startTestCore } from '../../testing/test-core.ts';

async function startCoreWithShortLimits() {
  vi.stubEnv('NODE_OPTIONS', `--require ${JSON.stringify(resolve('testing/short-time-limits.cjs'))}`);
  const core = await startTestCore().finally(() => vi.unstubAllEnvs());
  onTestFinished(() => core.stop());
  await core.init();
  await core.call('startListener');
  return core;
}

test('a pattern with catastrophic backtracking times out, and traffic keeps flowing', async () => {
  const core = await startCoreWithShortLimits();
  const site = await startSite((_request, response) => response.end());
  onTestFinished(() => site.stop());
  const name = `${'a'.repeat(40)}-b`;
  const visit = (host: string) => fetchBy('http', core.port, `http://${host}:${site.port}/`);
  await core.setUp(`rules: ['DOMAIN-REGEX,^(a+)+$,REJECT', 'MATCH,DIRECT']\nhosts: { ${name}: 127.0.0.1 }`);
  await expect(visit(name)).rejects.toThrow();
  const problem = await core.setUp(`
proxies: [{ name: ${name}, type: ss }]
proxy-groups:
  - { name: Plain, type: select, include-all: true, filter: a }
  - { name: Slow, type: select, include-all: true, filter: '^(a+)+$' }`);
  expect(problem).toBe('proxy group "Slow": its filter takes too long');
  expect(await visit('127.0.0.1')).toContain('200');
});
