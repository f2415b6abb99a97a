/** Helpers for the tests of the subscription sync. */
import { bridge } from '../../bridge/client.ts';
import { appPath } from '../../src/common/app-path.ts';
import { profilesDao } from '../../src/database/profiles-dao.ts';
import { profileOwners } from '../../src/xboard/subscription/profile-owners.ts';
import type { Panel } from './start-panel.ts';

/** Where the first account of the panel downloads its subscription. */
export const subscriptionPath = ({ data }: Panel) => `/s/encrypted/${data.accounts[0]!.subscribeToken}`;

/** The profile rows, the contents of their folder, and the index rows, as they are on the disk. */
export async function storedProfiles() {
  const names = (await bridge.call('file.list', appPath.profiles)).filter((name) => name.endsWith('.yaml'));
  return {
    rows: await profilesDao.all(),
    files: await Promise.all(
      names.map((name) => bridge.call('file.readText', `${appPath.profiles}/${name}`)),
    ),
    index: await profileOwners.all(),
  };
}

export const noProfiles = { rows: [], files: [], index: [] };
