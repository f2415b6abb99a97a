/** The line to the phone's core and VPN service: connect, ask within limits of time, start, stop and end. */
import { bridge, perHost } from '../../bridge/client.ts';
import { BridgeError } from '../../bridge/contract.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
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

class CoreConnection {
  /** The answer of the connect under way or done: an empty text when it succeeded. None: not connected. */
  #connecting: Promise<string> | null = null;
  #isConnected = false;

  get isConnected(): boolean {
    return this.#isConnected;
  }

  /** Answers an empty text, or why there is no connection. */
  connect(state: SharedState): Promise<string> {
    this.#connecting ??= this.#connect(state);
    return this.#connecting;
  }

  async #connect(state: SharedState): Promise<string> {
    const attempt = Promise.resolve().then(async () => {
      const refusal = textOrEmpty(await call('init'));
      return refusal || textOrEmpty(await call('syncState', writeJson(state)));
    });
    try {
      const problem = await attempt;
      this.#isConnected = problem === '';
      return problem;
    } finally {
      if (!this.#isConnected) this.#connecting = null;
    }
  }

  /** Ends the core and with it the VPN. */
  async shutdown(): Promise<void> {
    if (!this.#isConnected) return;
    this.forget();
    await call('shutdown');
  }

  /** The core is gone: requests fail at once until the next connect. */
  forget(): void {
    this.#isConnected = false;
    this.#connecting = null;
  }

  /** Nothing when the core is not connected or does not answer. */
  async invoke(method: ActionMethod, data: unknown = null): Promise<ActionResult | null> {
    if (!(await this.#isReady())) {
      commonPrint.log(`Invoke pre ${method} timeout: the core is not connected`, 'error');
      return null;
    }
    const request = ActionRequest({ method, data, id: `${method}#${timestampId()}` });
    try {
      const answer = await withTimeout(call('invokeAction', writeJson(request)), () => null, answerLimit);
      return typeof answer === 'string' ? ActionResult.read(parseJson(answer)) : null;
    } catch (error) {
      if (error instanceof BridgeError && error.code === 'lost') return null;
      throw error;
    }
  }

  async #isReady(): Promise<boolean> {
    if (this.#isConnected || !this.#connecting) return this.#isConnected;
    await withTimeout(
      this.#connecting.catch(() => {}),
      () => {},
      connectLimit,
    );
    return this.#isConnected;
  }
}

const textOrEmpty = (answer: unknown) => (typeof answer === 'string' ? answer : '');

const connection = perHost(() => new CoreConnection());

export const service = {
  get isConnected(): boolean {
    return connection().isConnected;
  },
  connect: (state: SharedState) => connection().connect(state),
  shutdown: () => connection().shutdown(),
  forget: () => connection().forget(),
  invoke: (method: ActionMethod, data?: unknown) => connection().invoke(method, data),

  /** Tells the VPN service of changed settings. */
  syncState: (state: SharedState) => call('syncState', writeJson(state)),
  startVpn: async () => (await call('start')) === true,
  stopVpn: async () => (await call('stop')) === true,

  /** Since when the VPN runs; none when it does not. */
  async runningSince(): Promise<DateTime | null> {
    const start = await call('getRunTime');
    return typeof start === 'number' && start > 0 ? fromMilliseconds(start) : null;
  },
};
