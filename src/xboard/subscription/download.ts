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

/** Null stands for the subscribe URL's own host. */
type Candidate = BootstrapEndpoint | null;
type Success = { ok: true; bytes: Uint8Array; endpoint: Candidate };
type Result = Success | { ok: false; failure: EncryptedSubscriptionFailure };

/** Both in milliseconds. */
const totalBudget = 40_000;
const headStart = 5000;

export async function downloadSubscription(access: Access, request: Request): Promise<Result> {
  const tiers = tiersOf(request);
  const seen = new Set<EncryptedSubscriptionFailure>();
  const end = Date.now() + totalBudget;
  for (const [index, candidates] of tiers.entries()) {
    const budget = (end - Date.now()) / (tiers.length - index);
    if (request.signal.aborted || budget <= 0) break;
    const success = await runTier(access, request, { index, candidates, budget }, seen);
    if (success) return success;
  }
  return { ok: false, failure: failures.find((failure) => seen.has(failure)) ?? 'network' };
}

/** Through the VPN, overseas endpoints get the first half of the time to themselves. */
function tiersOf({ endpoints, vpnRunning }: Request): (readonly Candidate[])[] {
  const overseas = endpoints.filter(({ region }) => region === 'overseas');
  const others = endpoints.filter(({ region }) => region !== 'overseas');
  if (vpnRunning && overseas.length > 0 && others.length > 0) return [overseas, others];
  return [endpoints.length > 0 ? endpoints : [null]];
}

interface Tier {
  index: number;
  candidates: readonly Candidate[];
  /** Milliseconds. */
  budget: number;
}

/** Returns null when all candidates failed, the budget ran out or the download was aborted. Adds failures to `seen`. */
async function runTier(
  access: Access,
  request: Request,
  { index, candidates, budget }: Tier,
  seen: Set<EncryptedSubscriptionFailure>,
): Promise<Success | null> {
  const { promise: result, resolve: finish, reject } = deferred<Success | null>();
  const finished = new AbortController();
  const { signal } = finished;
  const timer = setTimeout(finish, budget, null);
  request.signal.addEventListener('abort', () => finish(null), { signal });

  /** Returns whether the tier has ended. */
  async function attempt(position: number, endpoint: Candidate): Promise<boolean> {
    const start = Date.now();
    const url = encryptedSubscriptionUrl(request.subscribeUrl, endpoint?.url);
    const outcome = url ? await fetchCandidate(access, url, signal) : 'noSubscribeUrl';
    if (signal.aborted) return true;
    const isFailure = typeof outcome === 'string';
    commonPrint.log(
      `[Subscription] download group=${index} candidate=${position} region=${endpoint?.region ?? 'original'}` +
        ` ms=${Date.now() - start} result=${isFailure ? outcome : 'ok'}`,
    );
    if (isFailure) seen.add(outcome);
    else finish({ ok: true, bytes: outcome, endpoint });
    return !isFailure;
  }

  // Both workers take from this one iterator.
  const waiting = candidates.entries();
  const attempts: Promise<boolean>[] = [];
  async function work(): Promise<void> {
    for (const [position, endpoint] of waiting) {
      const current = attempt(position, endpoint);
      attempts.push(current);
      // A slow network may need longer for a large subscription, which must not keep the next endpoint waiting.
      if (await withTimeout(current, () => signal.aborted, headStart)) return;
    }
  }
  Promise.all([work(), work()])
    .then(() => Promise.all(attempts))
    .then(() => finish(null), reject);

  try {
    return await result;
  } finally {
    clearTimeout(timer);
    finished.abort();
  }
}
