/*
 * Checks with a real worker and a faked clock that runScriptInWorker gives up on a script the
 * engine cannot interrupt.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectComponentHost } from '../../testing/component-host.ts';
import { runScriptInWorker } from './run-script.ts';

test('a script stuck inside a built-in times out, and its worker is terminated', async () => {
  const host = await connectComponentHost();
  onTestFinished(() => host.stop());
  const terminate = vi.spyOn(Worker.prototype, 'terminate');
  onTestFinished(() => terminate.mockRestore());
  // Faked before the call, so that its timer is caught.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());

  const running = runScriptInWorker('Array.prototype.indexOf.call({ length: 2 ** 53 - 1 }, 1)', {});
  // Passes the limit of 10 seconds plus the start allowance of 2.
  vi.advanceTimersByTime(15_000);
  await expect(running).rejects.toThrow('The script was still running after 10 seconds');
  expect(terminate).toHaveBeenCalledOnce();
});
