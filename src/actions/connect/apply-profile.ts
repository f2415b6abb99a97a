/** Sends the current profile and changed settings to the core. Serialized, so that the newest ends up active. */
import { atom } from 'jotai';
import { equal } from '../../../values/equal.ts';
import { commonPrint } from '../../common/app-log.ts';
import { holder, type Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController, NoResponse } from '../../core/core-controller.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel } from '../../models/profile.ts';
import { preferences } from '../../native/preferences.ts';
import { showMessage, waitingMessages } from '../../navigation/messages.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { providersProvider } from '../../providers/proxies.ts';
import { CheckIpNum } from '../../providers/running.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import {
  activeSettingsProvider,
  failedProfileProvider,
  hasOwnProxiesProvider,
  lastFingerprintProvider,
  lastVpnStateProvider,
  activeProfileIdProvider,
  setupParamsProvider,
  sharedStateProvider,
  updateParamsProvider,
  vpnStateProvider,
} from '../../providers/setup-input.ts';
import { downloadIfMissing } from '../profiles/profile-download.ts';
import { proxiesActionProvider } from '../proxies-action.ts';
import { errorText, loadingRun, showError } from '../safe-run.ts';
import { writeFinalConfig } from './gather-config.ts';
import { sendListRequest } from './refresh-lists.ts';
import { liveSettings, revertRejectedPorts, revertRejectedUpdate } from './rejected-settings.ts';

/** Each queued task reads the profile and settings when it starts. */
const queueProvider = atom(() => serialQueue());
/** Aborts the download of a missing profile file, which blocks the queue. */
const downloadProvider = holder<AbortController | null>(null);

interface ApplyOptions {
  force?: boolean;
  /** Aborts the download of a missing file. */
  signal?: AbortSignal;
}

/**
 * Without `force`, sends nothing if the core already has this configuration, and shows no spinner. Throws if the
 * configuration cannot be built or the core rejects it; the previous one then stays active.
 */
export function applyProfile(access: Access, options: ApplyOptions = {}): Promise<void> {
  return access.get(queueProvider)(() => applyCurrent(access, options));
}

/** Call when the current profile or its source changes. The waiting set-up continues with the new one. */
export function abortProfileDownload({ get }: Access): void {
  get(downloadProvider)?.abort();
}

/** Whether the core has accepted the current profile with the current settings, so that it can listen at once. */
export function isCoreUpToDate({ get }: Access): boolean {
  const id = get(currentProfileProvider)?.id;
  const isAccepted = id === get(activeProfileIdProvider) && id !== get(failedProfileProvider);
  return isAccepted && equal(get(activeSettingsProvider), get(patchBraskConfigProvider));
}

async function applyCurrent(access: Access, options: ApplyOptions): Promise<void> {
  const { force = false, signal } = options;
  const profile = access.get(currentProfileProvider);
  const download = new AbortController();
  access.set(downloadProvider, download);
  try {
    const unwanted = AbortSignal.any(signal ? [signal, download.signal] : [download.signal]);
    if (profile) await downloadIfMissing(access, profile, unwanted);
    await setUp(access, profile?.id ?? null, force);
    // Not awaited: traffic need not wait for the lists.
    if (profile) void sendListRequest(access, profile.id);
  } catch (error) {
    signal?.throwIfAborted();
    if (download.signal.aborted) return applyCurrent(access, options);
    if (profile) access.set(failedProfileProvider, profile.id);
    if (!access.get(hasOwnProxiesProvider)) void loadingRun(access, null, () => loadProxies(access));
    if (!profile || error instanceof NoResponse) throw error;
    const texts = currentAppLocalizations();
    const reason = errorText(error);
    const label = displayLabel(profile);
    // The profile itself was accepted with all names in place.
    const isOverridden = profile.overwriteType !== 'standard' && reason.endsWith(' not found');
    // A notice is gone before the user has read what to do.
    if (isOverridden && waitingMessages.questions.items.get().length === 0)
      void showMessage(texts.overrideToCorrect(reason.replaceAll('; ', '\n')), {
        title: label,
        cancelable: false,
      });
    throw new Error(texts.profileFailed(label, reason), { cause: error });
  }
}

async function setUp(access: Access, id: bigint | null, force: boolean): Promise<void> {
  const { get, set } = access;
  commonPrint.log(`setup ===> ${id}`);
  void preferences.saveSharedState(get(sharedStateProvider));
  const settings = get(patchBraskConfigProvider);
  const md5 = await writeFinalConfig(access, id, force ? null : get(lastFingerprintProvider));
  if (!force && md5 === get(lastFingerprintProvider)) return;

  set(lastFingerprintProvider, md5);
  set(lastVpnStateProvider, get(vpnStateProvider));
  const tag = force ? 'proxies' : null;
  const response = coreController.setupConfig(get(setupParamsProvider(id)));
  // Only for the indicator: the caller handles the error.
  void loadingRun(access, tag, () => response.catch(() => {}));
  const problem = await response;
  // The core that responded has since been shut down.
  if (get(lastFingerprintProvider) !== md5) throw new NoResponse();
  if (revertRejectedPorts(access, settings, problem)) {
    showError(problem);
    return setUp(access, id, true);
  }
  // Without a profile the core reports an empty configuration, which is not an error here.
  if (problem && !problem.endsWith('is empty')) throw new Error(problem);
  set(activeProfileIdProvider, id);
  set(failedProfileProvider, null);
  if (!problem) set(activeSettingsProvider, settings);
  set(CheckIpNum.add);
  // Not awaited: traffic need not wait for the proxy lists.
  void loadingRun(access, tag, () => loadProxies(access));
}

async function loadProxies({ get, set }: Access): Promise<void> {
  await get(proxiesActionProvider).updateGroups();
  set(providersProvider, get(hasOwnProxiesProvider) ? await coreController.getExternalProviders() : []);
}

/** Sends the settings that a running core applies without a set-up. Throws the core's error message. */
export function applySettings(access: Access): Promise<void> {
  const { get, set } = access;
  return get(queueProvider)(async () => {
    const settings = get(patchBraskConfigProvider);
    const problem = await coreController.updateConfig(get(updateParamsProvider));
    if (problem) {
      revertRejectedUpdate(access, settings);
      throw new Error(problem);
    }
    const before = get(activeSettingsProvider);
    set(activeSettingsProvider, before && { ...before, ...liveSettings(settings) });
    // Not earlier, or the IP check would still be routed by the previous mode.
    if (before?.mode !== settings.mode) set(CheckIpNum.add);
  });
}
