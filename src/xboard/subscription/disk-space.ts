/** What the panel module knows of a full disk. */
import { bridge } from '../../../bridge/client.ts';
import { BridgeError } from '../../../bridge/contract.ts';
import { appPath } from '../../common/app-path.ts';

export const diskFullText = '手机存储空间不足，请清理后重试';

export const isDiskFull = (error: unknown) => error instanceof BridgeError && error.code === 'no-space';

/** Enough for the core's geo data, which is the largest file that a first sign-in needs. */
export const ampleRoom = 6 * 1024 * 1024;

/**
 * Enough for the subscription, the configuration made from it, and records in two databases. Not more than 64 KB, because
 * trying out a megabyte would hold up the screen.
 */
export const roomFor = (subscription: Uint8Array): number =>
  Math.min(2 * subscription.length + 16 * 1024, 64 * 1024);

/** Tries it out, because the system does not tell how much the app may write. */
export async function hasRoom(size: number): Promise<boolean> {
  const path = appPath.temporaryFile();
  try {
    await bridge.call('file.write', path, new Uint8Array(size));
    await bridge.call('file.delete', path);
    return true;
  } catch (error) {
    return !isDiskFull(error);
  }
}
