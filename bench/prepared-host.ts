/** A host with existing app data: the terms are accepted and a profile is selected. */
import { bridge } from '../bridge/client.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';
import { freePort } from '../testing/servers.ts';
import { appPath } from '../src/common/app-path.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { newProfile } from '../src/models/profile.ts';
import { AppSettingProps, Config } from '../src/models/settings.ts';
import { storeConfig } from '../src/native/preferences.ts';

export interface PreparedHost extends TestHost {
  /** Where the proxy listens once it is started. */
  proxyPort: number;
}

/** `content` is the profile as YAML or JSON. The first page opened replaces this process's connection. */
export async function startPreparedHost(content: string): Promise<PreparedHost> {
  const [host, proxyPort] = await Promise.all([connectHost(), freePort()]);
  const profile = newProfile({ label: 'Benchmark' });
  await bridge.call('file.write', appPath.profile(profile.id), content);
  await profilesDao.put(profile);
  await storeConfig(
    Config({
      currentProfileId: profile.id,
      appSettingProps: AppSettingProps({ disclaimerAccepted: true, autoCheckUpdate: false }),
      patchBraskConfig: PatchBraskConfig({ mixedPort: proxyPort }),
    }),
  );
  return { ...host, proxyPort };
}
