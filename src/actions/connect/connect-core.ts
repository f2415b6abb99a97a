/** Connects to the core and initialises it, and shows how far that is. */
import { atom } from 'jotai';
import type { Access } from '../../common/atoms.ts';
import { commonPrint } from '../../common/app-log.ts';
import { coreController } from '../../core/core-controller.ts';
import { service } from '../../core/service.ts';
import { showNotifier } from '../../navigation/messages.ts';
import { versionProvider } from '../../providers/device.ts';
import { coreStatusProvider } from '../../providers/running.ts';
import { sharedStateProvider } from '../../providers/setup-input.ts';
import { errorText } from '../safe-run.ts';

/** "connecting" is shown at least this long; the work does not wait for it. */
const leastTime = 300;

/** The connect under way, shared by all who ask for one. */
const runningProvider = atom<{ connect: Promise<boolean> | null }>(() => ({ connect: null }));

/** Answers whether the core is connected and initialised. Says why when it is not. */
export function connectCore(access: Access): Promise<boolean> {
  const running = access.get(runningProvider);
  running.connect ??= connect(access).finally(() => (running.connect = null));
  return running.connect;
}

async function connect({ get, set }: Access): Promise<boolean> {
  if (service.isConnected) return true;
  const begin = Date.now();
  set(coreStatusProvider, 'connecting');
  const problem = await service.connect(get(sharedStateProvider)).catch(errorText);
  if (problem) {
    set(coreStatusProvider, 'disconnected');
    showNotifier(problem);
    return false;
  }
  setTimeout(
    () => {
      if (service.isConnected) set(coreStatusProvider, 'connected');
    },
    begin + leastTime - Date.now(),
  );
  if (!(await coreController.getIsInit()))
    commonPrint.log(`init result: ${await coreController.initCore(get(versionProvider))}`);
  return true;
}
