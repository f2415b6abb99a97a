import type { Access } from '../../common/atoms.ts';
import type { Profile } from '../../models/profile.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';

/** Applies a change to the current profile and stores it, unless `change` returns the same object. */
export function changeCurrentProfile({ get, set }: Access, change: (profile: Profile) => Profile): void {
  const profile = get(currentProfileProvider);
  if (profile && change(profile) !== profile) void set(Profiles.updateProfile, profile.id, change);
}
