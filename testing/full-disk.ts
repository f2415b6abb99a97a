/*
 * Simulates a full disk by replacing `bridge.call` with a version that rejects chosen writes and
 * passes everything else on.
 */
import { onTestFinished, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { BridgeError, isReadOnly, type Args, type CallName } from '../bridge/contract.ts';

const needsNoSpace = new Set<CallName>(['file.move', 'file.delete', 'sql.close']);

/** Makes write calls fail with "no-space" whenever `isFull` returns true, until `free` or the test's end. */
export function fillDisk(isFull: (name: CallName) => boolean): { free(): void } {
  // Bound before the spy is installed, so it reaches the real method and not the spy itself.
  const call = bridge.call.bind(bridge);
  const spy = vi.spyOn(bridge, 'call').mockImplementation((name, ...args) => {
    const writes = !isReadOnly(name, args) && !needsNoSpace.has(name);
    if (writes && isFull(name)) return Promise.reject(new BridgeError('no-space', 'The disk is full'));
    return call(name, ...(args as Args<CallName>));
  });
  const free = () => spy.mockRestore();
  onTestFinished(free);
  return { free };
}
