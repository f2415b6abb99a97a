/** Connects to the core and initialises it, or shuts it down. Keeps the core status up to date. */
import { atom } from 'jotai';
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController, NoResponse } from '../../core/core-controller.ts';
import { service } from '../../core/service.ts';
import { versionProvider } from '../../providers/device.ts';
import { coreStatusProvider, isListeningProvider, isStartProvider } from '../../providers/running.ts';
import {
  activeSettingsProvider,
  lastFingerprintProvider,
  activeProfileIdProvider,
  sharedStateProvider,
} from '../../providers/setup-input.ts';
import { proxiesActionProvider } from '../proxies-action.ts';

/** "connecting" is shown at least this long; the work does not wait for it. */
const minVisibleTime = 300;

const queueProvider = atom(() => serialQueue());

/** Does nothing if the core is connected. On failure it throws and leaves the core disconnected. */
export function connectCore(access: Access): Promise<void> {
  return access.get(queueProvider)(async () => {
    if (!service.isConnected) await connect(access);
  });
}

async function connect(access: Access): Promise<void> {
  const { get, set } = access;
  const shownUntil = Date.now() + minVisibleTime;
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

/** Takes over a core that is still running from before the page was loaded. */
async function takeOver({ get }: Access): Promise<void> {
  // The previous page may have closed mid-start, with the listener on and the VPN still off.
  if (!get(isStartProvider)) await coreController.stopListener();
  void get(proxiesActionProvider).updateGroups();
}

async function initialise({ get, set }: Access): Promise<void> {
  // The VPN may have outlived a core that crashed while no page was open.
  set(isListeningProvider, false);
  const isInitialised = await coreController.initCore(get(versionProvider));
  commonPrint.log(`init result: ${isInitialised}`);
  if (!isInitialised) throw new NoResponse();
}

/** Shuts down the core and the VPN, and forgets the active configuration. */
export async function disconnectCore({ set }: Access): Promise<void> {
  set(coreStatusProvider, 'disconnected');
  set(isListeningProvider, false);
  set(lastFingerprintProvider, null);
  set(activeProfileIdProvider, null);
  set(activeSettingsProvider, null);
  await service.shutdown();
}
