/** At start-up: finishes an interrupted restore, migrates old data, and reads the settings. */
import { bridge } from '../../../bridge/client.ts';
import { commonPrint } from '../../common/app-log.ts';
import { appPath } from '../../common/app-path.ts';
import { Config } from '../../models/settings.ts';
import { withDavPassword } from '../../native/dav-password.ts';
import { dataVersion, preferences, storeConfig } from '../../native/preferences.ts';
import { runTask } from '../run-task.ts';
import { isOldLayout } from './layout.ts';

type Settings = Readonly<Record<string, unknown>>;

/** Throws if the stored settings cannot be read. */
export async function migrationIfNeeded(): Promise<Config> {
  const read = () => Promise.all([preferences.getVersion(), preferences.getConfigMap()]);
  let [[version, settings], restore] = await Promise.all([read(), bridge.call('file.stat', appPath.restore)]);
  if (restore) {
    await (await import('../backup/put-in-place.ts')).finishRestore();
    [version, settings] = await read();
  }
  const stored = settings ? await load(settings, version) : Config();
  const config = await withDavPassword(stored);
  // Only older versions stored the password in the document; move it to secure storage right away.
  if (version !== dataVersion || stored.davProps?.password)
    await storeConfig(config).catch((error: unknown) => commonPrint.log(error, 'warning'));
  return config;
}

async function load(settings: Settings, version: number): Promise<Config> {
  if (isOldLayout(settings, version)) return convert(settings, { isOverride: true });
  try {
    return Config.read(settings);
  } catch (cause) {
    // An older version may have stored the old layout under the current version number.
    if ('proxiesStyle' in settings && isOldLayout(settings, 0))
      return convert(settings, { isOverride: false });
    throw new Error('Local data is damaged. A reset is required to fix this issue.', { cause });
  }
}

/** The old document holds the only copy of its profiles, so it is replaced last. Until then every step can rerun. */
async function convert(settings: Settings, { isOverride }: { isOverride: boolean }): Promise<Config> {
  const core = await preferences.getBraskConfigMap();
  const { configMap, ...data } = await runTask('oldToNow', {
    settings: core ? { ...settings, patchBraskConfig: core } : settings,
    source: appPath.home,
    target: appPath.home,
  });
  const config = Config.read(configMap);
  const { restoreAll } = await import('../../database/bulk-writes.ts');
  await restoreAll(data, { isOverride });
  await storeConfig(config);
  return config;
}
