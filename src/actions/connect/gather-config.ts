/** Gathers the inputs of a profile's final configuration and builds it in a worker. */
import { bridge } from '../../../bridge/client.ts';
import type { Access } from '../../common/atoms.ts';
import { appPath } from '../../common/app-path.ts';
import { nextFrame } from '../../common/timing.ts';
import { coreController } from '../../core/core-controller.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { readScript } from '../../database/script-text.ts';
import { scriptsDao } from '../../database/scripts-dao.ts';
import { withRouteMode } from '../../models/core-settings.ts';
import type { Profile } from '../../models/profile.ts';
import { MakeRealProfileState } from '../../models/task-data.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { userAgentText } from '../../providers/http-access.ts';
import {
  networkSettingProvider,
  overrideDnsProvider,
  patchBraskConfigProvider,
} from '../../providers/settings.ts';
import { runScriptInWorker } from '../../tasks/run-script.ts';
import { runTask } from '../../tasks/run-task.ts';

/** The YAML that the core would run. Without a profile it is empty. */
export async function buildFinalConfig(access: Access, profileId: bigint | null): Promise<string> {
  const state = await gather(access, profileId);
  return state ? (await runTask('finalConfig', state)).yaml : '';
}

/** Writes that YAML to the core's file, unless its fingerprint is `unless`. Returns the fingerprint. */
export async function writeFinalConfig(
  access: Access,
  profileId: bigint | null,
  unless: string | null,
): Promise<string> {
  const state = await gather(access, profileId);
  if (state) return runTask('writeConfig', { state, unless });
  if (unless !== '') await bridge.call('file.write', appPath.config, '');
  return '';
}

async function gather({ get }: Access, profileId: bigint | null): Promise<MakeRealProfileState | null> {
  const profile = get(profileProvider(profileId));
  if (!profile) return null;
  const { appendSystemDns, routeMode } = get(networkSettingProvider);
  const patch = get(patchBraskConfigProvider);
  const overrideDns = get(overrideDnsProvider);
  const [config, { script, ...overwrite }] = await Promise.all([
    coreController.getConfig(profile.id),
    readOverwrite(profile),
  ]);
  // Receiving a large profile and copying it to the worker must not add up to one long frame.
  await nextFrame();
  return MakeRealProfileState({
    profilesPath: appPath.profiles,
    profileId: profile.id,
    rawConfig: script ? await runScriptInWorker(script, config) : config,
    // The VPN service owns the tunnel, never the core.
    realPatchConfig: { ...patch, tun: withRouteMode({ ...patch.tun, enable: false }, routeMode) },
    overrideDns,
    appendSystemDns,
    ...overwrite,
    defaultUA: userAgentText,
  });
}

/** The user's overrides for the profile: added rules, a script, or replacement rules and groups. */
async function readOverwrite({ id, overwriteType, scriptId }: Profile) {
  const nothing = { addedRules: [], rules: [], proxyGroups: [], script: null };
  switch (overwriteType) {
    case 'standard':
      return { ...nothing, addedRules: await rulesDao.effectiveRules(id) };
    case 'script': {
      // Check the row first: a deleted script's file may still exist.
      const script = scriptId === null ? null : await scriptsDao.one(scriptId);
      return { ...nothing, script: script && (await readScript(script.id)) };
    }
    case 'custom': {
      const [rules, proxyGroups] = await Promise.all([rulesDao.customRules(id), proxyGroupsDao.groups(id)]);
      return { ...nothing, rules, proxyGroups };
    }
  }
}
