/** Stores the subscription as an app profile, and removes the profiles of accounts that are not signed in. */
import { atom } from 'jotai';
import { BridgeError } from '../../../bridge/contract.ts';
import { connectCore } from '../../actions/connect/connect-core.ts';
import { clearProfileFiles, saveConfigBytes } from '../../actions/profiles/profile-download.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import type { Access } from '../../common/atoms.ts';
import { snowflake } from '../../common/ids.ts';
import { serialQueue } from '../../common/queue.ts';
import { database } from '../../database/database.ts';
import { newProfile, type Profile } from '../../models/profile.ts';
import { currentProfileProvider, profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider } from '../../providers/database/profiles.ts';
import { initProvider, isStartProvider } from '../../providers/running.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { xboardConfig } from '../config.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { profileOwners } from './profile-owners.ts';

const label = '我的套餐';

/**
 * A synced profile has all worker bits of its id set. Backups keep ids but not the index, so this is how a restored
 * subscription is told from a profile that the user made.
 */
const syncedMark = 0x3ffn << 12n;
const isSynced = ({ id, url }: Profile) => (id & syncedMark) === syncedMark && url === '';

/** A removal runs after the write in flight, and so also removes whatever that has stored. */
const queueProvider = atom(() => serialQueue());

interface Subscription {
  owner: string;
  bytes: Uint8Array;
  /** False once the owner's session has ended. */
  isCurrent: () => boolean;
}

/** Makes it the current profile. Throws when the core rejects it, and then leaves the stored one untouched. */
export async function putProfile(access: Access, subscription: Subscription): Promise<void> {
  // The sync at start-up can come before the app has connected the core, which validates the file.
  await connectCore(access);
  await access.get(queueProvider)(() => write(access, subscription));
}

async function write(access: Access, { owner, bytes, isCurrent }: Subscription): Promise<void> {
  const { own } = await classifyProfiles(access, owner);
  if (!isCurrent()) return;
  const id = own ?? snowflake.nextId() | syncedMark;
  // The index comes first: if the app is killed below, the next start still finds the file and the row.
  if (own === null) await profileOwners.put(id, owner);
  const lastUpdateDate = await saveConfigBytes(id, bytes);
  if (!isCurrent()) return;
  // Read only now, because the user may have picked a node during the validation.
  const stored = access.get(profileProvider(id)) ?? { ...newProfile({ label }), id };
  const outcome = await access.set(Profiles.putProfile, { ...stored, label, lastUpdateDate });
  if (outcome !== 'written') throw new Error('The subscription profile could not be stored');
  if (isCurrent()) select(access, id);
}

/** The app applies a newly chosen profile by itself, and any profile when it has started. */
function select({ get, set }: Access, id: bigint): void {
  if (get(currentProfileIdProvider) !== id) set(currentProfileIdProvider, id);
  else if (get(initProvider)) get(setupActionProvider).applyProfileDebounce();
}

/**
 * Removes every synced profile but that of `owner`; null keeps none. One that cannot be removed stays in the index for
 * the next attempt, and is named in the error.
 */
export function removeProfilesExcept(access: Access, owner: string | null): Promise<void> {
  return access.get(queueProvider)(async () => {
    const { own, others } = await classifyProfiles(access, owner);
    const failed: bigint[] = [];
    for (const id of others)
      await removeProfile(access, id).catch((error: unknown) => {
        failed.push(id);
        SentryBootstrap.reportSwallowed(error, 'subscription session cleanup');
      });
    // A restore, or a kill before the settings were saved, can leave the owner's profile unselected.
    if (own !== null && !access.get(currentProfileProvider)) select(access, own);
    if (failed.length > 0) throw new Error(`Session Profile cleanup failed for IDs: [${failed.join(', ')}]`);
  });
}

/**
 * A damaged index is rebuilt. The synced profiles are those of the signed-in account then, because a sign-out removes
 * them.
 */
async function readIndex(synced: readonly Profile[], owner: string | null) {
  try {
    return await profileOwners.all();
  } catch (error) {
    if (!(error instanceof BridgeError) || error.code !== 'unreadable') throw error;
    SentryBootstrap.reportSwallowed(error, 'subscription index');
    await profileOwners.reset();
    if (owner !== null) await Promise.all(synced.map(({ id }) => profileOwners.put(id, owner)));
    return profileOwners.all();
  }
}

/** `others` includes index rows whose profile is gone, and restored profiles that the index does not know. */
async function classifyProfiles({ get }: Access, owner: string | null) {
  const rows = await readIndex(get(profilesProvider).filter(isSynced), owner);
  const indexed = rows.filter(({ flavorId }) => flavorId === xboardConfig().flavorId);
  const own =
    indexed.find((row) => row.owner === owner && get(profileProvider(row.profileId)))?.profileId ?? null;
  const restored = get(profilesProvider).filter(
    (profile) => isSynced(profile) && !rows.some(({ profileId }) => profileId === profile.id),
  );
  const ids = [...indexed.map(({ profileId }) => profileId), ...restored.map(({ id }) => id)];
  return { own, others: ids.filter((id) => id !== own) };
}

/** In this order a kill after any step leaves something that the next start recognizes and removes. */
async function removeProfile({ get, set }: Access, id: bigint): Promise<void> {
  if (get(currentProfileIdProvider) === id && get(isStartProvider))
    await get(setupActionProvider).updateStatus(false);
  set(currentProfileIdProvider, (current) => (current === id ? null : current));
  await clearProfileFiles(id);
  if ((await set(Profiles.deleteProfile, id)) !== 'written')
    throw new Error('The profile could not be deleted');
  await profileOwners.delete(id);
  // Closing empties the write-ahead log, which still holds the row with the picked nodes. The next query reopens.
  await database().close();
}
