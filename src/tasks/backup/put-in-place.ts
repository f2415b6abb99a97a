/** The second half of a restore: replaces the app's data with the unpacked data, even across a crash. */
import { bridge } from '../../../bridge/client.ts';
import { isLost } from '../../../bridge/contract.ts';
import { parseJson, writeJson } from '../../../values/exact-json.ts';
import { bool, record, type Of } from '../../../values/record.ts';
import { appPath } from '../../common/app-path.ts';
import { restoreAll } from '../../database/bulk-writes.ts';
import { Config } from '../../models/settings.ts';
import { MigrationData } from '../../models/task-data.ts';
import { withDavPassword } from '../../native/dav-password.ts';
import { storeConfig } from '../../native/preferences.ts';
import { filesOf } from './archive-format.ts';

/** Everything a restore will store, apart from the files. */
export const RestorePlan = record('RestorePlan', {
  data: MigrationData,
  isOverride: bool,
  /** Null keeps the current settings. */
  config: Config.or(null),
});
export type RestorePlan = Of<typeof RestorePlan>;

const planFile = () => `${appPath.restore}/plan.json`;

/**
 * Once the plan is written, the restore will finish: here or at the next start. `takeOver` hands the new state to the
 * running app. It runs before the settings are saved, so that a full disk cannot leave the app with the new data and
 * the old settings.
 */
export async function putInPlace(plan: RestorePlan, takeOver: () => Promise<void>): Promise<void> {
  await bridge.call('file.write', planFile(), writeJson(plan));
  await carryOut(plan, takeOver);
}

/** Called at start-up. Without a plan nothing has changed yet, so the unpacked files are discarded. */
export async function finishRestore(): Promise<void> {
  const plan = await bridge.call('file.readText', planFile());
  if (plan === null) {
    await bridge.call('file.delete', appPath.restore);
    return;
  }
  const { config, ...rest } = RestorePlan.read(parseJson(plan));
  await carryOut({ ...rest, config: config && (await withDavPassword(config)) });
}

/** Each step is idempotent. The database comes first, since it is the step that can reject the data. */
async function carryOut(plan: RestorePlan, takeOver?: () => Promise<void>): Promise<void> {
  const { data, isOverride, config } = plan;
  try {
    await restoreAll(data, { isOverride });
    await Promise.all(
      filesOf(data.profiles, data.scripts).map((name) =>
        bridge.call('file.move', `${appPath.restore}/${name}`, `${appPath.home}/${name}`),
      ),
    );
    await takeOver?.();
    if (config) await storeConfig(config);
    await bridge.call('file.delete', appPath.restore);
  } catch (error) {
    // The host is restarting. Retry: calls wait until it is back.
    if (isLost(error)) await carryOut(plan, takeOver);
    else throw error;
  }
}
