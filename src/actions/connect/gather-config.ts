/** Gathers all that goes into the final configuration of a profile, and has it built. */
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
import { runTask } from '../../tasks/run-task.ts';

/** The text that the core runs, and its fingerprint. */
export interface FinalConfig {
  yaml: string;
  md5: string;
}

/** Without a profile both texts are empty. */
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
      rawConfig: script ? await runTask('runScript', { script, config }) : config,
      // On the phone the VPN service has the tunnel, never the core.
      realPatchConfig: { ...patch, tun: withRouteMode({ ...patch.tun, enable: false }, routeMode) },
      overrideDns,
      appendSystemDns,
      ...overwrite,
      defaultUA: userAgentText,
    }),
  );
}

/** What the user lays over the profile: added rules, a script, or rules and groups in place of its own. */
async function readOverwrite({ id, overwriteType, scriptId }: Profile) {
  const nothing = { addedRules: [], rules: [], proxyGroups: [], script: null };
  switch (overwriteType) {
    case 'standard':
      return { ...nothing, addedRules: await rulesDao.effectiveRules(id) };
    case 'script': {
      // The file of a script may outlast its row.
      const script = scriptId === null ? null : await scriptsDao.one(scriptId);
      return { ...nothing, script: script && (await readScript(script.id)) };
    }
    case 'custom': {
      const [rules, proxyGroups] = await Promise.all([rulesDao.customRules(id), proxyGroupsDao.groups(id)]);
      return { ...nothing, rules, proxyGroups };
    }
  }
}
