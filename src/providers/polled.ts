/** Values polled from the core, but only while a screen shows them. */
import { atom, type Setter, type WritableAtom } from 'jotai';
import { commonPrint } from '../common/app-log.ts';
import { holder, type Holder } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import type { TrackerInfo } from '../models/connections.ts';
import { onVisibilityChange } from '../native/lifecycle.ts';

type Polled<T> = WritableAtom<T, [], Promise<void>>;

/** `set` refreshes immediately. While subscribed, the value refreshes `pause` ms after each result. */
function polled<T>(latest: Holder<T>, pause: number, load: () => Promise<T>): Polled<T> {
  const value = atom(
    (get) => get(latest),
    async (_get, set: Setter) => set(latest, await load()),
  );
  value.onMount = (refresh) => repeat(refresh, pause);
  return value;
}

/** Pauses while the page is hidden and runs immediately when it is shown again. Returns the stop function. */
function repeat(task: () => Promise<void>, pause: number): () => void {
  let isStopped = false;
  let resume = () => {};
  const run = async () => {
    while (!isStopped) {
      if (document.visibilityState === 'visible')
        await task().catch((error: unknown) => commonPrint.log(error, 'warning'));
      await new Promise<void>((resolve) => {
        resume = resolve;
        setTimeout(resolve, pause);
      });
    }
  };
  const stopListening = onVisibilityChange(() => resume());
  void run();
  return () => {
    isStopped = true;
    stopListening();
  };
}

/** The open connections, in the core's order. */
export const connectionsProvider = polled(
  holder<readonly TrackerInfo[]>([], { keep: false }),
  1000,
  async () => (service.isConnected ? coreController.getConnections() : []),
);

export const Connections = {
  close: atom(null, async (_get, set, id: string) => {
    await coreController.closeConnection(id);
    await set(connectionsProvider);
  }),
  closeAll: atom(null, async (_get, set) => {
    await coreController.closeConnections();
    await set(connectionsProvider);
  }),
};

/** Memory used by the page and the core, in bytes. Only some browsers report the page's share. */
export const memoryProvider = polled(holder(0), 2000, async () => {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  const ofCore = service.isConnected ? await coreController.getMemory() : 0;
  return (memory?.usedJSHeapSize ?? 0) + ofCore;
});

export const Memory = {
  /** Makes the core release unused memory. */
  forceGc: () => coreController.forceGc(),
};
