/** Downloads the subscription from its endpoints, two at first, and takes the first usable response. */
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { deferred, withTimeout } from '../../common/timing.ts';
import type { BootstrapEndpoint } from '../endpoints/bootstrap-document.ts';
import {
  encryptedSubscriptionUrl,
  failures,
  fetchCandidate,
  type EncryptedSubscriptionFailure,
} from './attempt.ts';

interface Request {
  subscribeUrl: string;
  /** In the order to try. Without any, the subscribe URL's own host is asked. */
  endpoints: readonly BootstrapEndpoint[];
  vpnRunning: boolean;
  signal: AbortSignal;
}

type Success = { ok: true; bytes: Uint8Array; endpoint: BootstrapEndpoint | null };
type Result = Success | { ok: false; failure: EncryptedSubscriptionFailure };

/** All in milliseconds. A slow link may need minutes, because the attempts share it. */
const totalBudget = 300_000;
const headStart = 5000;
const overseasHeadStart = 20_000;

export async function downloadSubscription(access: Access, request: Request): Promise<Result> {
  const { promise: result, resolve: finish, reject } = deferred<Success | null>();
  const seen = new Set<EncryptedSubscriptionFailure>();
  const start = Date.now();
  const timer = setTimeout(finish, totalBudget, null);
  const finished = new AbortController();
  const signal = AbortSignal.any([finished.signal, request.signal]);
  signal.addEventListener('abort', () => finish(null));

  /** Returns whether the download has ended. */
  async function attempt({ group, position, endpoint }: Candidate): Promise<boolean> {
    const begin = Date.now();
    const url = encryptedSubscriptionUrl(request.subscribeUrl, endpoint?.url);
    const outcome = url ? await fetchCandidate(access, url, signal) : 'noSubscribeUrl';
    if (signal.aborted) return true;
    const isFailure = typeof outcome === 'string';
    commonPrint.log(
      `[Subscription] download group=${group} candidate=${position} region=${endpoint?.region ?? 'original'}` +
        ` ms=${Date.now() - begin} result=${isFailure ? outcome : 'ok'}`,
    );
    if (isFailure) seen.add(outcome);
    else finish({ ok: true, bytes: outcome, endpoint });
    return !isFailure;
  }

  // Both workers take from this one iterator.
  const waiting = candidatesOf(request).values();
  const attempts: Promise<boolean>[] = [];
  let firstGroup: Promise<unknown> | null = null;
  async function work(): Promise<void> {
    for (const candidate of waiting) {
      const limit = start + overseasHeadStart - Date.now();
      if (candidate.group > 0) await (firstGroup ??= withTimeout(Promise.all(attempts), () => {}, limit));
      if (signal.aborted) return;
      const current = attempt(candidate);
      attempts.push(current);
      // A slow network may need longer for a large subscription, which must not keep the next endpoint waiting.
      if (await withTimeout(current, () => signal.aborted, headStart)) return;
    }
  }
  Promise.all([work(), work()])
    .then(() => Promise.all(attempts))
    .then(() => finish(null), reject);

  try {
    const success = await result;
    return success ?? { ok: false, failure: failures.find((failure) => seen.has(failure)) ?? 'network' };
  } finally {
    clearTimeout(timer);
    finished.abort();
  }
}

interface Candidate {
  group: number;
  position: number;
  /** Null stands for the subscribe URL's own host. */
  endpoint: BootstrapEndpoint | null;
}

/** Through the VPN, overseas endpoints are a group of their own, which goes first. */
function candidatesOf({ endpoints, vpnRunning }: Request): Candidate[] {
  const overseas = endpoints.filter(({ region }) => region === 'overseas');
  const others = endpoints.filter(({ region }) => region !== 'overseas');
  const isSplit = vpnRunning && overseas.length > 0 && others.length > 0;
  const groups = isSplit ? [overseas, others] : [endpoints.length > 0 ? endpoints : [null]];
  return groups.flatMap((each, group) => each.map((endpoint, position) => ({ group, position, endpoint })));
}
