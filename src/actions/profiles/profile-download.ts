/** Downloads a profile, has the core check it, and stores or deletes its file. */
import { bridge } from '../../../bridge/client.ts';
import { fromSeconds, type DateTime } from '../../../values/time.ts';
import type { Access } from '../../common/atoms.ts';
import { appPath } from '../../common/app-path.ts';
import { firstNonBlank } from '../../common/collections.ts';
import { fileNameFromDisposition } from '../../common/http/content-disposition.ts';
import type { HttpResponse } from '../../common/http/http.ts';
import { coreController, NoAnswer } from '../../core/core-controller.ts';
import { subscriptionFromHeader, type Profile } from '../../models/profile.ts';
import { Profiles, profilesProvider, withUniqueLabel } from '../../providers/database/profiles.ts';
import { downloadFailure, httpProvider } from '../../providers/http-access.ts';

/** What a download changes in a profile. It is applied to the record as it is stored by then. */
type ProfileChange = (profile: Profile) => Profile;

export async function updateProfileFromUrl({ get }: Access, { id, url }: Profile): Promise<ProfileChange> {
  const { bytes, answer } = await get(httpProvider)
    .file(url)
    .catch((error: unknown) => {
      throw downloadFailure(error);
    });
  const fileName = fileNameFromDisposition(onlyValue(answer, 'content-disposition'));
  const subscriptionInfo = subscriptionFromHeader(onlyValue(answer, 'subscription-userinfo'));
  const lastUpdateDate = await saveConfigBytes(id, bytes);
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

/** Replaces the profile's file once the core has found the bytes valid. Answers the time of the update. */
export async function saveConfigBytes(profileId: bigint, bytes: Uint8Array): Promise<DateTime> {
  const path = appPath.profile(profileId);
  const copy = appPath.temporaryFile();
  try {
    await bridge.call('file.write', copy, bytes);
    const problem = await coreController.validateConfig(copy);
    // Unchecked bytes may fill an empty place, so that profiles can be added without a core, but replace nothing.
    if (problem === null && (await bridge.call('file.stat', path))) throw new NoAnswer();
    if (problem) throw new Error(problem);
    await bridge.call('file.move', copy, path);
  } finally {
    await bridge.call('file.delete', copy);
  }
  // The database keeps whole seconds.
  return fromSeconds(Math.floor(Date.now() / 1000));
}

/** Downloads a stored profile again. The user may change or delete it meanwhile. */
export async function refreshProfile(access: Access, profile: Profile): Promise<void> {
  const change = await updateProfileFromUrl(access, profile);
  const outcome = await access.set(Profiles.updateProfile, profile.id, (stored) => {
    const updated = change(stored);
    return updated.label === stored.label ? updated : withUniqueLabel(access.get(profilesProvider), updated);
  });
  if (outcome === 'refused') await clearProfileFiles(profile.id);
}

export async function downloadIfMissing(access: Access, profile: Profile): Promise<void> {
  if (profile.url && !(await bridge.call('file.stat', appPath.profile(profile.id))))
    await refreshProfile(access, profile);
}

/** Its configuration, and what the core has downloaded for it. */
export async function clearProfileFiles(id: bigint): Promise<void> {
  await bridge.call('file.delete', appPath.profile(id));
  await bridge.call('file.delete', appPath.profileProviders(id));
}
