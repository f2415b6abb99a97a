/** The device's secure storage, which may hang or lose data: every step has a timeout, and every change is read back. */
import { bridge } from '../../../bridge/client.ts';
import { withTimeout } from '../../common/timing.ts';

const stepTimeout = 5000;

function inTime<T>(step: Promise<T>): Promise<T> {
  return withTimeout(step, () => Promise.reject(new Error('Token storage timed out')), stepTimeout);
}

async function writeAndCompare(key: string, value: string | null): Promise<void> {
  await bridge.call('secret.write', key, value);
  if ((await bridge.call('secret.read', key)) !== value) throw new Error('Token storage verification failed');
}

export const SecureItems = {
  read: (key: string) => inTime(bridge.call('secret.read', key)),

  names: () => inTime(bridge.call('secret.names')),

  async write(key: string, value: string): Promise<void> {
    const writing = writeAndCompare(key, value);
    try {
      await inTime(writing);
    } catch (error) {
      // An abandoned write may still arrive.
      const discard = () => SecureItems.discard(key);
      writing.then(discard, discard);
      throw error;
    }
  },

  delete: (key: string) => inTime(writeAndCompare(key, null)),

  /** Deletes, in the background, an item that no record names any more. */
  discard(key: string | undefined): void {
    if (key) SecureItems.delete(key).catch(() => {});
  },
};
