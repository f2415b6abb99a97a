/** The line to the phone's core and VPN service: connect, ask within limits of time, start, stop and end. */
import { bridge, perHost } from '../../bridge/client.ts';
import { isLost } from '../../bridge/contract.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { textOf } from '../../values/record.ts';
import { fromMilliseconds, type DateTime } from '../../values/time.ts';
import { commonPrint } from '../common/app-log.ts';
import { timestampId } from '../common/ids.ts';
import { withTimeout } from '../common/timing.ts';
import { ActionRequest, ActionResult, type ActionMethod } from '../models/core-protocol.ts';
import type { SharedState } from '../models/shared-state.ts';

export const serviceChannel = 'com.tarnwell.brask/service';

/** How long a request waits for a connect under way, and then for its answer. */
const connectLimit = 10_000;
const answerLimit = 180_000;

const call = (method: string, argument?: unknown) => bridge.invoke(serviceChannel, method, argument);
const callForText = async (method: string, argument?: unknown) =>
  textOf((await call(method, argument)) ?? '');

class CoreConnection {
  isConnected = false;
  /** Told of each request that has waited in vain. */
  readonly timeoutListeners = new Set<() => void>();
  /** The connect under way. */
  #connecting: Promise<void> | null = null;
  /** The last shutdown. A new core must not begin while the old one still holds the port. */
  #ending: Promise<unknown> = Promise.resolve();

  /** Fails with the phone's reason. */
  async connect(state: SharedState): Promise<void> {
    if (this.isConnected) return;
    await (this.#connecting ??= this.#connect(state).finally(() => (this.#connecting = null)));
  }

  async #connect(state: SharedState): Promise<void> {
    await this.#ending;
    const refusal = (await callForText('init')) || (await callForText('syncState', writeJson(state)));
    if (refusal) throw new Error(refusal);
    this.isConnected = true;
  }

  /** Ends the core and with it the VPN. From now on requests fail at once, until the next connect. */
  async shutdown(): Promise<void> {
    if (!this.isConnected) return;
    this.isConnected = false;
    this.#ending = call('shutdown').catch(nothingIfLost);
    await this.#ending;
  }

  /** Nothing when the core is not connected or does not answer. */
  async invoke(method: ActionMethod, data: unknown = null): Promise<ActionResult | null> {
    if (!(await this.#isReady())) {
      commonPrint.log(`Invoke pre ${method}: the core is not connected`, 'error');
      return null;
    }
    const request = ActionRequest({ method, data, id: `${method}#${timestampId()}` });
    const answer = await withTimeout(
      call('invokeAction', writeJson(request)).catch(nothingIfLost),
      () => this.timeoutListeners.forEach((listener) => listener()),
      answerLimit,
    );
    return typeof answer === 'string' ? ActionResult.read(parseJson(answer)) : null;
  }

  /** Without a connection there is nobody to tell: the next connect brings the state along. */
  async syncState(state: SharedState): Promise<void> {
    if (await this.#isReady()) await call('syncState', writeJson(state));
  }

  async #isReady(): Promise<boolean> {
    if (this.#connecting) await withTimeout(Promise.allSettled([this.#connecting]), () => {}, connectLimit);
    return this.isConnected;
  }
}

function nothingIfLost(error: unknown): null {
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

  /** Tells of each request that has waited in vain. Answers the function that ends it. */
  onTimeout(listener: () => void): () => void {
    const { timeoutListeners } = connection();
    timeoutListeners.add(listener);
    return () => void timeoutListeners.delete(listener);
  },

  /** Tells the VPN service of changed settings. */
  syncState: (state: SharedState) => connection().syncState(state),
  startVpn: async () => (await call('start')) === true,
  stopVpn: async () => (await call('stop')) === true,

  /** Since when the VPN runs; none when it does not. */
  async runningSince(): Promise<DateTime | null> {
    const start = await call('getRunTime');
    return typeof start === 'number' && start > 0 ? fromMilliseconds(start) : null;
  },
};
