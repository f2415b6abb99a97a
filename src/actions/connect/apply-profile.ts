/** Gives the core the current profile: one set-up at a time, and only when something has changed. */
import { atom } from 'jotai';
import { bridge } from '../../../bridge/client.ts';
import { commonPrint } from '../../common/app-log.ts';
import { appPath } from '../../common/app-path.ts';
import type { Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController } from '../../core/core-controller.ts';
import type { Profile } from '../../models/profile.ts';
import { preferences } from '../../native/preferences.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { providersProvider } from '../../providers/proxies.ts';
import { CheckIpNum } from '../../providers/running.ts';
import { Loading } from '../../providers/screen-state.ts';
import {
  lastSetupProvider,
  setupParamsProvider,
  sharedStateProvider,
  vpnStateProvider,
} from '../../providers/setup-input.ts';
import { checkAndUpdateProfile } from '../profile-download.ts';
import { proxiesActionProvider } from '../proxies-action.ts';
import { buildFinalConfig } from './gather-config.ts';

interface Options {
  /** Also when the core has this very configuration already. */
  force?: boolean;
  /** Started together with the set-up, since the core brings the two together by itself. */
  besideSetup?: () => Promise<void>;
  /** Without a loading mark on the proxies page. */
  silence?: boolean;
}

const turnsProvider = atom(() => serialQueue());

/** Fails when the configuration cannot be built or the core refuses it; an older one may then still be in force. */
export function applyProfile(access: Access, options: Options = {}): Promise<void> {
  // The current profile is read when the turn comes, so that of two quick changes the last one wins.
  return access.get(turnsProvider)(() => setUp(access, options));
}

async function setUp(
  access: Access,
  { force = false, besideSetup, silence = false }: Options,
): Promise<void> {
  const { get, set } = access;
  const profile = get(currentProfileProvider);
  if (profile) await downloadIfMissing(access, profile);
  commonPrint.log(`setup ===> ${profile?.id ?? null}`);
  const vpnState = get(vpnStateProvider);
  void preferences.saveSharedState(get(sharedStateProvider));
  const { yaml, md5 } = await buildFinalConfig(access, profile?.id ?? null);
  if (!force && md5 === get(lastSetupProvider).fingerprint) return;

  if (!silence) set(Loading.start, 'proxies');
  try {
    await bridge.call('file.write', appPath.config, yaml);
    set(lastSetupProvider, { fingerprint: md5, vpnState });
    const [problem] = await Promise.all([
      coreController.setupConfig(get(setupParamsProvider)),
      besideSetup?.(),
    ]);
    // Without a profile the configuration is empty, which the core says but which is no fault.
    if (problem && !problem.endsWith('is empty')) throw new Error(problem);
    set(CheckIpNum.add);
    await get(proxiesActionProvider).updateGroups();
    set(providersProvider, await coreController.getExternalProviders());
  } finally {
    if (!silence) void set(Loading.stop, 'proxies');
  }
}

async function downloadIfMissing(access: Access, profile: Profile): Promise<void> {
  const change = await checkAndUpdateProfile(access, profile);
  if (change) await access.set(Profiles.updateProfile, profile.id, change);
}
