/** Gathers the inputs of a profile's final configuration and builds it in a worker. */
import type { Access } from '../../common/atoms.ts';
import { appPath } from '../../common/app-path.ts';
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

/** The YAML that the core runs, and its fingerprint. */
export interface FinalConfig {
  yaml: string;
  md5: string;
}

/** Without a profile, both strings are empty. */
export async function buildFinalConfig({ get }: Access, profileId: bigint | null): Promise<FinalConfig> {
  const profile = get(profileProvider(profileId));
  if (!profile) return { yaml: '', md5: '' };
  const { appendSystemDns, routeMode } = get(networkSettingProvider);
  const patch = get(patchBraskConfigProvider);
  const overrideDns = get(overrideDnsProvider);
  const [config, { script, ...overwrite }] = await Promise.all([
    coreController.getConfig(profile.id),
    readOverwrite(profile),
  ]);
  return runTask(
    'finalConfig',
    MakeRealProfileState({
      profilesPath: appPath.profiles,
      profileId: profile.id,
      rawConfig: script ? await runScriptInWorker(script, config) : config,
      // The VPN service owns the tunnel, never the core.
      realPatchConfig: { ...patch, tun: withRouteMode({ ...patch.tun, enable: false }, routeMode) },
      overrideDns,
      appendSystemDns,
      ...overwrite,
      defaultUA: userAgentText,
    }),
  );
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
