/** Downloads a profile, validates it with the core, and stores or deletes its file. */
import { bridge } from '../../../bridge/client.ts';
import { equal } from '../../../values/equal.ts';
import { fromSeconds, type DateTime } from '../../../values/time.ts';
import type { Access } from '../../common/atoms.ts';
import { appPath } from '../../common/app-path.ts';
import { firstNonBlank } from '../../common/collections.ts';
import { fileNameFromDisposition } from '../../common/http/content-disposition.ts';
import type { HttpResponse } from '../../common/http/http.ts';
import { coreController, NoResponse } from '../../core/core-controller.ts';
import { subscriptionFromHeader, type Profile } from '../../models/profile.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider, withUniqueLabel } from '../../providers/database/profiles.ts';
import { downloadFailure, providerHttpProvider } from '../../providers/http-access.ts';

/** The change that a download makes to a profile. It is applied to the latest stored record. */
type ProfileChange = (profile: Profile) => Profile;

interface DownloadOptions {
  signal?: AbortSignal | undefined;
  /** Checked before the file is replaced. */
  isOutdated?: () => boolean;
}

export async function updateProfileFromUrl(
  { get }: Access,
  { id, url }: Profile,
  { signal, isOutdated }: DownloadOptions = {},
): Promise<ProfileChange> {
  const { bytes, response } = await get(providerHttpProvider)
    .file(url, signal)
    .catch((error: unknown) => {
      throw downloadFailure(error);
    });
  const fileName = fileNameFromDisposition(onlyValue(response, 'content-disposition'));
  const subscriptionInfo = subscriptionFromHeader(onlyValue(response, 'subscription-userinfo'));
  const lastUpdateDate = await saveConfigBytes(id, bytes, isOutdated);
  return (profile) => ({
    ...profile,
    label: firstNonBlank(profile.label, fileName, String(id)),
    subscriptionInfo,
    lastUpdateDate,
  });
}

function onlyValue({ headers }: HttpResponse, name: string): string | null {
  const values = headers.filter(([each]) => each === name);
  if (values.length > 1) throw new Error(`The header ${name} has more than one value`);
  return values[0]?.[1] ?? null;
}

/** Replaces the profile's file once the core has validated the bytes. Returns the update time. */
export async function saveConfigBytes(
  profileId: bigint,
  bytes: Uint8Array,
  isOutdated = () => false,
): Promise<DateTime> {
  const path = appPath.profile(profileId);
  const copy = appPath.temporaryFile();
  try {
    await bridge.call('file.write', copy, bytes);
    const problem = await coreController.validateConfig(copy);
    // Unvalidated bytes may create a file, so that profiles can be added without a core, but never replace one.
    if (problem === null && (await bridge.call('file.stat', path))) throw new NoResponse();
    if (problem) throw new Error(problem);
    if (!isOutdated()) await bridge.call('file.move', copy, path);
  } finally {
    await bridge.call('file.delete', copy);
  }
  // The database keeps whole seconds.
  return fromSeconds(Math.floor(Date.now() / 1000));
}

/** Downloads a stored profile again. The result is dropped, even an error, if its URL or file has been replaced meanwhile. */
export async function refreshProfile(access: Access, profile: Profile, signal?: AbortSignal): Promise<void> {
  const { get, set } = access;
  const { id, url, lastUpdateDate } = profile;
  const isSame = (stored: Profile | null) =>
    stored?.url === url && equal(stored.lastUpdateDate, lastUpdateDate);
  const isOutdated = () => !isSame(get(profileProvider(id)));
  const download = updateProfileFromUrl(access, profile, { signal, isOutdated });
  const change = await download.catch((error: unknown) => {
    if (!isOutdated()) throw error;
  });
  if (!change) return;
  const outcome = await set(Profiles.updateProfile, id, (stored) => {
    if (!isSame(stored)) return stored;
    const updated = change(stored);
    return updated.label === stored.label ? updated : withUniqueLabel(get(profilesProvider), updated);
  });
  if (outcome === 'rejected') await clearProfileFiles(id);
}

export async function downloadIfMissing(
  access: Access,
  profile: Profile,
  signal: AbortSignal,
): Promise<void> {
  if (profile.url && !(await bridge.call('file.stat', appPath.profile(profile.id))))
    await refreshProfile(access, profile, signal);
}

/** Deletes the profile's configuration and the provider files that the core downloaded for it. */
export async function clearProfileFiles(id: bigint): Promise<void> {
  await bridge.call('file.delete', appPath.profile(id));
  await bridge.call('file.delete', appPath.profileProviders(id));
}
