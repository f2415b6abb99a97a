/** The public IP address and country of outgoing traffic. */
import { atom } from 'jotai';
import { commonPrint } from '../common/app-log.ts';
import { holder } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { httpProvider } from './http-access.ts';
import { checkIp, type IpInfo } from './ip-lookup.ts';
import { initProvider, isStartProvider } from './running.ts';

export interface NetworkDetectionState {
  isLoading: boolean;
  ipInfo: IpInfo | null;
}

const loading: NetworkDetectionState = { isLoading: true, ipInfo: null };

export const networkDetectionProvider = holder(loading);

/** A failed check keeps showing as loading for this long, since another check often follows right away. */
const gracePeriod = 2000;

class Checks {
  readonly debounce = debouncer(300);
  /** Whether the proxy was running when the last check began. */
  wasStarted: boolean | null = null;
  #current = new AbortController();

  /** Aborts the previous check and returns the abort signal for the new one. */
  next(): AbortSignal {
    this.#current.abort();
    this.#current = new AbortController();
    return this.#current.signal;
  }
}
const checksProvider = atom(() => new Checks());

const runCheck = atom(null, async (get, set) => {
  if (!get(initProvider)) return;
  const checks = get(checksProvider);
  const isStarted = get(isStartProvider);
  const isKnown = get(networkDetectionProvider).ipInfo !== null;
  if (!isStarted && checks.wasStarted === false && isKnown) return;

  const signal = checks.next();
  checks.wasStarted = isStarted;
  commonPrint.log('checkIp start');
  set(networkDetectionProvider, loading);
  const result = await checkIp(get(httpProvider), signal);
  const ipInfo = result.ok ? result.value : null;
  commonPrint.log(`checkIp res: ${ipInfo?.ip ?? 'none'}`);
  if (!ipInfo && !signal.aborted) await new Promise((resolve) => setTimeout(resolve, gracePeriod));
  if (!signal.aborted) set(networkDetectionProvider, { isLoading: false, ipInfo });
});

export const NetworkDetection = {
  /** Debounced: rapid calls result in one check. */
  startCheck: atom(null, (get, set) => get(checksProvider).debounce.call(() => set(runCheck))),
  runCheck,
  /** Clears the result and aborts the check in flight. */
  reset: atom(null, (get, set) => {
    const checks = get(checksProvider);
    checks.next();
    checks.wasStarted = null;
    set(networkDetectionProvider, loading);
  }),
};
