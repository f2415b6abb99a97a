/** What is asked from the core again and again, but only while a screen shows it. */
import { atom, type Setter, type WritableAtom } from 'jotai';
import { commonPrint } from '../common/app-log.ts';
import { holder, type Holder } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import type { TrackerInfo } from '../models/connections.ts';

type Polled<T> = WritableAtom<T, [], Promise<void>>;

/** `set` asks at once; while it is watched, it is asked again a while after each answer. */
function polled<T>(latest: Holder<T>, pause: number, ask: () => Promise<T>): Polled<T> {
  const value = atom(
    (get) => get(latest),
    async (_get, set: Setter) => set(latest, await ask()),
  );
  value.onMount = (refresh) => repeat(refresh, pause);
  return value;
}

/** Answers the function that ends it. Nothing is asked while the page is hidden, and at once when it is shown again. */
function repeat(task: () => Promise<void>, pause: number): () => void {
  let isOver = false;
  let goOn = () => {};
  const run = async () => {
    while (!isOver) {
      if (document.visibilityState === 'visible')
        await task().catch((error: unknown) => commonPrint.log(error, 'warning'));
      await new Promise<void>((resolve) => {
        goOn = resolve;
        setTimeout(resolve, pause);
      });
    }
  };
  const wake = () => goOn();
  document.addEventListener('visibilitychange', wake);
  void run();
  return () => {
    isOver = true;
    document.removeEventListener('visibilitychange', wake);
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

/** Bytes that the page and the core use. Only some browsers tell those of the page. */
export const memoryProvider = polled(holder(0), 2000, async () => {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  const ofCore = service.isConnected ? await coreController.getMemory() : 0;
  return (memory?.usedJSHeapSize ?? 0) + ofCore;
});

export const Memory = {
  /** Has the core give back what it no longer needs. */
  forceGc: () => coreController.forceGc(),
};
