/** Connects to the core and initialises it, or ends it; shows how far that is. */
import { atom } from 'jotai';
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController, NoAnswer } from '../../core/core-controller.ts';
import { service } from '../../core/service.ts';
import { versionProvider } from '../../providers/device.ts';
import { coreStatusProvider, isListeningProvider, isStartProvider } from '../../providers/running.ts';
import {
  lastFingerprintProvider,
  profileInForceProvider,
  sharedStateProvider,
} from '../../providers/setup-input.ts';
import { proxiesActionProvider } from '../proxies-action.ts';

/** "connecting" is shown at least this long; the work does not wait for it. */
const leastTime = 300;

const turnsProvider = atom(() => serialQueue());

/** Does nothing when the core is connected. Fails with the reason, and then leaves it disconnected. */
export function connectCore(access: Access): Promise<void> {
  return access.get(turnsProvider)(async () => {
    if (!service.isConnected) await connect(access);
  });
}

async function connect(access: Access): Promise<void> {
  const { get, set } = access;
  const shownUntil = Date.now() + leastTime;
  set(coreStatusProvider, 'connecting');
  try {
    await service.connect(get(sharedStateProvider));
    await ((await coreController.getIsInit()) ? takeOver(access) : initialise(access));
  } catch (error) {
    await disconnectCore(access);
    throw error;
  }
  setTimeout(() => service.isConnected && set(coreStatusProvider, 'connected'), shownUntil - Date.now());
}

/** A core that has outlived the last page. */
async function takeOver({ get }: Access): Promise<void> {
  // That page may have ended in the middle of a start, with the listener on and the VPN still off.
  if (!get(isStartProvider)) await coreController.stopListener();
  void get(proxiesActionProvider).updateGroups();
}

async function initialise({ get }: Access): Promise<void> {
  const isInitialised = await coreController.initCore(get(versionProvider));
  commonPrint.log(`init result: ${isInitialised}`);
  if (!isInitialised) throw new NoAnswer();
}

/** Ends the core, and with it the VPN and the configuration that was in force. */
export async function disconnectCore({ set }: Access): Promise<void> {
  set(coreStatusProvider, 'disconnected');
  set(isListeningProvider, false);
  set(lastFingerprintProvider, null);
  set(profileInForceProvider, null);
  await service.shutdown();
}
