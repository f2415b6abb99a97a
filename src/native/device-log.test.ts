import { expect, onTestFinished, test, vi } from 'vitest';
import { connectHost } from '../../testing/start-host.ts';
import { logOnDevice } from './device-log.ts';

test("a line reaches the host's terminal, without the secrets in its URLs", async () => {
  const host = await connectHost();
  onTestFinished(() => host.stop());
  logOnDevice('https://me:pass@a.example:8443/s/token cannot be used');
  await vi.waitFor(() => expect(host.output()).toContain('app: https://a.example:8443 cannot be used\n'));
});
