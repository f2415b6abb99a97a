/** `vi.waitFor` gives up after one second and has no setting for it, which is too soon on a busy machine. */
import { vi } from 'vitest';

const timeout = 60_000;

// This file runs again for each test file of a worker.
if (!('hasLongWaits' in vi)) {
  const waitFor = vi.waitFor.bind(vi);
  vi.waitFor = (check, options) =>
    waitFor(check, typeof options === 'number' ? options : { timeout, ...options });
  Object.assign(vi, { hasLongWaits: true });
}
