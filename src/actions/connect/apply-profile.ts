/** Gives the core the current profile and changed settings: one thing at a time, so that the newest ends up in force. */
import { atom } from 'jotai';
import { bridge } from '../../../bridge/client.ts';
import { commonPrint } from '../../common/app-log.ts';
import { appPath } from '../../common/app-path.ts';
import type { Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController, NoAnswer } from '../../core/core-controller.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { preferences } from '../../native/preferences.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { providersProvider } from '../../providers/proxies.ts';
import { CheckIpNum, isListeningProvider } from '../../providers/running.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import {
  lastFingerprintProvider,
  lastVpnStateProvider,
  portInForceProvider,
  profileInForceProvider,
  setupParamsProvider,
  sharedStateProvider,
  updateParamsProvider,
  vpnStateProvider,
} from '../../providers/setup-input.ts';
import { downloadIfMissing } from '../profiles/profile-download.ts';
import { proxiesActionProvider } from '../proxies-action.ts';
import { errorText, loadingRun } from '../safe-run.ts';
import { buildFinalConfig } from './gather-config.ts';

/** Each reads profile and settings when its turn comes. */
const turnsProvider = atom(() => serialQueue());

/**
 * Without force it sends nothing when the core has this very configuration, and shows no loading mark. Fails when the
 * configuration cannot be built or the core refuses it; the one before then stays in force.
 */
export function applyProfile(access: Access, { force = false } = {}): Promise<void> {
  return access.get(turnsProvider)(async () => {
    const profile = access.get(currentProfileProvider);
    try {
      await setUp(access, profile, force);
    } catch (error) {
      if (!profile || error instanceof NoAnswer) throw error;
      const text = currentAppLocalizations().profileFailed(displayLabel(profile), errorText(error));
      throw new Error(text, { cause: error });
    }
  });
}

async function setUp(access: Access, profile: Profile | null, force: boolean): Promise<void> {
  const { get, set } = access;
  const id = profile?.id ?? null;
  if (profile) await downloadIfMissing(access, profile);
  commonPrint.log(`setup ===> ${id}`);
  void preferences.saveSharedState(get(sharedStateProvider));
  const { mixedPort } = get(patchBraskConfigProvider);
  const { yaml, md5 } = await buildFinalConfig(access, id);
  if (!force && md5 === get(lastFingerprintProvider)) return;

  await bridge.call('file.write', appPath.config, yaml);
  set(lastFingerprintProvider, md5);
  set(lastVpnStateProvider, get(vpnStateProvider));
  const problem = await coreController.setupConfig(get(setupParamsProvider(id)));
  // Without a profile the configuration is empty, which the core says but which is no fault.
  if (problem && !problem.endsWith('is empty')) throw new Error(problem);
  set(profileInForceProvider, id);
  set(portInForceProvider, mixedPort);
  set(CheckIpNum.add);
  // Traffic need not wait for the screens.
  void loadingRun(access, force ? 'proxies' : null, () => loadProxies(access));
}

async function loadProxies({ get, set }: Access): Promise<void> {
  await get(proxiesActionProvider).updateGroups();
  set(providersProvider, get(currentProfileProvider) ? await coreController.getExternalProviders() : []);
}

/** Hands over the settings that a running core takes without a set-up. Fails with its reason. */
export function applySettings(access: Access): Promise<void> {
  const { get, set } = access;
  return get(turnsProvider)(async () => {
    const { tun, ...params } = get(updateParamsProvider);
    // On the phone the VPN service has the tunnel, never the core.
    const problem = await coreController.updateConfig({ ...params, tun: { ...tun, enable: false } });
    if (!problem) return set(portInForceProvider, params.mixedPort);
    takeBackPort(access, params.mixedPort);
    throw new Error(problem);
  });
}

/** A port that cannot be had would be shown as the proxy's, and every later change would be refused with it. */
function takeBackPort({ get, set }: Access, refused: number): void {
  const mixedPort = get(portInForceProvider);
  if (mixedPort === null || !get(isListeningProvider)) return;
  set(patchBraskConfigProvider, (patch) => (patch.mixedPort === refused ? { ...patch, mixedPort } : patch));
}
