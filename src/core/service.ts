/** The channel to the host's core and VPN service: connect, requests with timeouts, start, stop and shutdown. */
import { bridge, perHost } from '../../bridge/client.ts';
import { isLost } from '../../bridge/contract.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { textOf } from '../../values/record.ts';
import { fromMilliseconds, type DateTime } from '../../values/time.ts';
import { commonPrint } from '../common/app-log.ts';
import { timestampId } from '../common/ids.ts';
import { nextFrame, withTimeout } from '../common/timing.ts';
import { ActionRequest, ActionResult, type ActionMethod } from '../models/core-protocol.ts';
import type { SharedState } from '../models/shared-state.ts';

export const serviceChannel = 'com.tarnwell.brask/service';

/** How long a request waits for a connect in flight, and then for its response. */
const connectTimeout = 10_000;
const responseTimeout = 180_000;

const call = (method: string, argument?: unknown) => bridge.invoke(serviceChannel, method, argument);
const callForText = async (method: string, argument?: unknown) =>
  textOf((await call(method, argument)) ?? '');

class CoreConnection {
  isConnected = false;
  /** Called for each request that times out. */
  readonly timeoutListeners = new Set<() => void>();
  /** The connect in flight. */
  #connecting: Promise<void> | null = null;
  /** The last shutdown. A new core must not start while the old one still holds the port. */
  #ending: Promise<unknown> = Promise.resolve();

  /** Throws the host's error message on failure. */
  async connect(state: SharedState): Promise<void> {
    if (this.isConnected) return;
    await (this.#connecting ??= this.#connect(state).finally(() => (this.#connecting = null)));
  }

  async #connect(state: SharedState): Promise<void> {
    await this.#ending;
    const errorMessage = (await callForText('init')) || (await callForText('syncState', writeJson(state)));
    if (errorMessage) throw new Error(errorMessage);
    this.isConnected = true;
  }

  /** Shuts down the core and the VPN. Requests then fail immediately until the next connect. */
  async shutdown(): Promise<void> {
    if (!this.isConnected) return;
    this.isConnected = false;
    this.#ending = call('shutdown').catch(nullIfLost);
    await this.#ending;
  }

  /** Returns null if the core is not connected or does not respond. */
  async invoke(method: ActionMethod, data: unknown = null): Promise<ActionResult | null> {
    if (!(await this.#isReady())) {
      commonPrint.log(`Invoke pre ${method}: the core is not connected`, 'error');
      return null;
    }
    const request = ActionRequest({ method, data, id: `${method}#${timestampId()}` });
    const response = await withTimeout(
      call('invokeAction', writeJson(request)).catch(nullIfLost),
      () => this.timeoutListeners.forEach((listener) => listener()),
      responseTimeout,
    );
    if (typeof response !== 'string') return null;
    // Receiving a large configuration has used up this frame.
    if (response.length > 256 * 1024) await nextFrame();
    return ActionResult.read(parseJson(response));
  }

  /** Does nothing without a connection: the next connect sends the state. */
  async syncState(state: SharedState): Promise<void> {
    if (await this.#isReady()) await call('syncState', writeJson(state));
  }

  async #isReady(): Promise<boolean> {
    if (this.#connecting) await withTimeout(Promise.allSettled([this.#connecting]), () => {}, connectTimeout);
    return this.isConnected;
  }
}

function nullIfLost(error: unknown): null {
  if (isLost(error)) return null;
  throw error;
}

const connection = perHost(() => new CoreConnection());

export const service = {
  get isConnected(): boolean {
    return connection().isConnected;
  },
  connect: (state: SharedState) => connection().connect(state),
  shutdown: () => connection().shutdown(),
  invoke: (method: ActionMethod, data?: unknown) => connection().invoke(method, data),

  /** Subscribes to request timeouts. Returns the unsubscribe function. */
  onTimeout(listener: () => void): () => void {
    const { timeoutListeners } = connection();
    timeoutListeners.add(listener);
    return () => void timeoutListeners.delete(listener);
  },

  /** Sends changed settings to the VPN service. */
  syncState: (state: SharedState) => connection().syncState(state),
  startVpn: async () => (await call('start')) === true,
  stopVpn: async () => (await call('stop')) === true,

  /** When the VPN was started; null if it is not running. */
  async runningSince(): Promise<DateTime | null> {
    const start = await call('getRunTime');
    return typeof start === 'number' && start > 0 ? fromMilliseconds(start) : null;
  },
};
