/**
 * The channel of the device's VPN service. Runs the core in a thread and keeps the state that outlives it.
 */
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { BridgeError } from '../../bridge/contract.ts';
import { parseJson } from '../../values/exact-json.ts';
import type { Device } from '../handlers.ts';
import { print } from '../print.ts';
import { CoreAction, type FromThread, type StartData, type ToThread } from './thread-messages.ts';

const channel = 'com.tarnwell.brask/service';

export interface CoreService {
  invoke(method: string, argument: unknown): Promise<unknown>;
  stop(): Promise<void>;
}

export function startCoreService(device: Device): CoreService {
  const notify = (method: string, argument: string) =>
    device.send('channel.event', { channel, method, argument });
  let thread: CoreThread | null = null;
  let isLogWanted = false;
  /** When the VPN was started, in milliseconds since 1970; 0 while it is off. */
  let startedAt = 0;
  let profile = '';

  function startThread(): CoreThread {
    const place = { home: device.home, ownAddress: device.address() };
    const started = new CoreThread({ dataFolder: device.folder, place, isLogWanted });
    started.onMessage = (message) => {
      if ('event' in message) notify('event', message.event);
      if ('isLogWanted' in message) isLogWanted = message.isLogWanted;
    };
    started.crashed = (reason) => {
      if (thread !== started) return;
      thread = null;
      print(`The core has crashed: ${reason}`);
      notify('crash', reason);
    };
    return started;
  }

  async function endThread(): Promise<void> {
    const ended = thread;
    thread = null;
    await ended?.end();
  }

  const methods: Readonly<Record<string, (argument: string) => unknown>> = {
    init: () => (thread ??= startThread()).ready,
    syncState(argument) {
      const state = JSON.parse(argument) as { currentProfileName?: string };
      profile = state.currentProfileName ?? '';
      // Any other string would be shown as an error.
      return '';
    },
    start() {
      startedAt ||= Date.now();
      print(`VPN on: ${profile}`);
      return true;
    },
    stop() {
      startedAt = 0;
      print('VPN off');
      return true;
    },
    async shutdown() {
      startedAt = 0;
      await endThread();
      return true;
    },
    getRunTime: () => startedAt,
    invokeAction: (argument) => thread?.call(checkedAction(argument)) ?? null,
  };

  return {
    async invoke(method, argument) {
      if (!Object.hasOwn(methods, method)) throw new BridgeError('not-implemented', `There is no ${method}`);
      return methods[method]!(typeof argument === 'string' ? argument : '');
    },
    stop: endThread,
  };
}

/** Validates on the host side, because a malformed request would crash the core. */
function checkedAction(source: string): CoreAction {
  try {
    return CoreAction.read(parseJson(source));
  } catch {
    throw new BridgeError('bad-argument', 'invokeAction: not an action');
  }
}

/** In milliseconds. */
const checkInterval = 2000;
/** Even on a busy computer, a profile of 50,000 proxies keeps the core from responding for only a third of this. */
const maxUnanswered = 10;

class CoreThread {
  onMessage: (message: FromThread) => void = () => {};
  crashed: (reason: string) => void = () => {};
  /** Resolves with an empty string once the core is ready, or with the reason why it failed to start. */
  readonly ready: Promise<string>;
  readonly #worker: Worker;
  readonly #waiting = new Map<number, (result: string | null) => void>();
  #lastId = 0;
  #endReason = 'it ended by itself';

  constructor(workerData: StartData) {
    this.#worker = new Worker(join(import.meta.dirname, 'core.js'), { workerData });
    this.ready = new Promise((resolve) => {
      this.#worker.on('message', (message: FromThread) => {
        if ('isReady' in message) resolve('');
        else if ('result' in message) this.#resolve(message.id, message.result);
        else this.onMessage(message);
      });
      this.#worker.on('error', (error) => (this.#endReason = error.message));
      this.#worker.on('exit', () => {
        resolve(this.#endReason);
        for (const id of this.#waiting.keys()) this.#resolve(id, null);
        this.crashed(this.#endReason);
      });
    });
    this.#endWhenHung();
  }

  /** Counts checks instead of the time, which also passes while the whole computer sleeps. */
  #endWhenHung(): void {
    let unanswered = 0;
    const check = () => {
      if (unanswered++ < maxUnanswered) {
        void this.call(CoreAction({ method: 'getIsInit', id: '' })).then(() => (unanswered = 0));
        return;
      }
      this.#endReason = `it did not respond for ${(maxUnanswered * checkInterval) / 1000} seconds`;
      void this.end();
    };
    const timer = setInterval(check, checkInterval);
    this.#worker.once('exit', () => clearInterval(timer));
  }

  /** Resolves with null if the core exits before it responds. */
  call(action: CoreAction): Promise<string | null> {
    return new Promise((resolve) => {
      this.#waiting.set(++this.#lastId, resolve);
      this.#worker.postMessage({ id: this.#lastId, action } satisfies ToThread);
    });
  }

  async end(): Promise<void> {
    await this.#worker.terminate();
  }

  #resolve(id: number, result: string | null): void {
    this.#waiting.get(id)?.(result);
    this.#waiting.delete(id);
  }
}
