/** One run of the sync, stage by stage: from the subscribe URL to the current profile. */
import { errorText } from '../../actions/safe-run.ts';
import type { Access } from '../../common/atoms.ts';
import { logOnDevice } from '../../native/device-log.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import type { BootstrapEndpoint } from '../endpoints/bootstrap-document.ts';
import { xboardServiceProvider } from '../panel/xboard-service.ts';
import { injectedRaceControllerProvider } from '../state.ts';
import { putProfile, removeProfilesExcept } from './app-profile.ts';
import type { EncryptedSubscriptionFailure } from './attempt.ts';
import { ampleRoom, hasRoom, isDiskFull, roomFor } from './disk-space.ts';
import { downloadSubscription } from './download.ts';

export type XbSyncOutcome =
  | 'ok'
  /** Nobody is signed in, or the session ended meanwhile. */
  | 'skipped'
  | 'failed'
  | 'diskFull'
  | 'authExpired'
  | 'noSubscription'
  | 'subscriptionExpired'
  | 'trafficExhausted';

export interface RunResult {
  outcome: XbSyncOutcome;
  /** The last stage that was entered. */
  stage: 'idle' | 'get_url' | 'download_decrypt' | 'write_apply_profile' | 'complete';
  /** The network has failed or the panel is overloaded, so a retry may succeed. */
  canRetry?: boolean;
  /** If the disk is full: the bytes that must become free. */
  missingRoom?: number;
  /** The subscription endpoints that were known to it, if it succeeded. */
  endpoints?: readonly BootstrapEndpoint[];
}

interface Session {
  owner: string;
  /** Aborted when the session ends. */
  signal: AbortSignal;
  isCurrent: () => boolean;
}

const outcomeByFailure: Partial<Record<EncryptedSubscriptionFailure, XbSyncOutcome>> = {
  unauthorized: 'authExpired',
  subscriptionExpired: 'subscriptionExpired',
  trafficExhausted: 'trafficExhausted',
  noActivePlan: 'noSubscription',
};

/** The caller discards the result when the session has ended. */
export async function runSync(access: Access, { owner, signal, isCurrent }: Session): Promise<RunResult> {
  // Also for an account without a plan. A profile that cannot be removed is reported, and must not block the sync.
  const [url] = await Promise.all([
    access.get(xboardServiceProvider).getSubscribeUrl(),
    removeProfilesExcept(access, owner).catch(() => {}),
  ]);
  if (!isCurrent()) return { outcome: 'skipped', stage: 'get_url' };
  if (!url.ok) {
    // If the network has failed or the panel is overloaded, another request would not tell why.
    const canRetry = ['XbNetwork', 'XbRateLimit'].includes(url.error.$kind);
    return { outcome: canRetry ? 'failed' : await whyNoUrl(access), stage: 'get_url', canRetry };
  }

  const race = access.get(injectedRaceControllerProvider);
  const vpnRunning = race?.vpnActive ?? false;
  const endpoints = race?.orderedSubscriptionEndpoints() ?? [];
  const download = await downloadSubscription(access, {
    subscribeUrl: url.value,
    endpoints,
    vpnRunning,
    signal,
  });
  if (!isCurrent()) return { outcome: 'skipped', stage: 'download_decrypt' };
  if (!download.ok) {
    const outcome = outcomeByFailure[download.failure] ?? 'failed';
    return { outcome, stage: 'download_decrypt', canRetry: download.failure === 'network' };
  }

  const diskFull = (missingRoom: number): RunResult => ({
    outcome: 'diskFull',
    stage: 'write_apply_profile',
    missingRoom,
  });
  // A part of it might still fit, and the app could not use that.
  const room = roomFor(download.bytes);
  if (!(await hasRoom(room))) return diskFull(room);
  try {
    await putProfile(access, { owner, bytes: download.bytes, isCurrent });
  } catch (error) {
    if (isDiskFull(error)) return diskFull(ampleRoom);
    if (isCurrent()) {
      logOnDevice(`The subscription cannot be used (${errorText(error)})`);
      SentryBootstrap.reportSwallowed(error, 'subscription putProfile (saveFile/validateConfig)');
    }
    return { outcome: 'failed', stage: 'write_apply_profile' };
  }
  if (!isCurrent()) return { outcome: 'skipped', stage: 'write_apply_profile' };

  // What was reachable through the VPN says nothing about the network without it, and vice versa.
  if (download.endpoint && race?.vpnActive === vpnRunning)
    race.reportSubscriptionSuccess(download.endpoint.url);
  return { outcome: 'ok', stage: 'complete', endpoints };
}

async function whyNoUrl({ get }: Access): Promise<XbSyncOutcome> {
  const subscription = await get(xboardServiceProvider).getSubscription();
  if (!subscription.ok) return subscription.error.$kind === 'XbUnauthorized' ? 'authExpired' : 'failed';
  const { planId, totalBytes } = subscription.value;
  return planId === null || totalBytes === 0 ? 'noSubscription' : 'failed';
}
