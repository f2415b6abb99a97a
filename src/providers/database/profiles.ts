/** The profile list and its changes. */
import { equal } from '../../../values/equal.ts';
import { holder } from '../../common/atoms.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { asStored } from '../../database/rows.ts';
import { profilesTable } from '../../database/tables.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { following, replaceOrInsert, writeThrough } from './stored-list.ts';

/** Filled at start-up, so readers never have to wait for it. */
export const profilesProvider = following(holder<readonly Profile[]>([], { same: equal }), () =>
  profilesDao.all(),
);

/** Incremented after each backup restore, which may add or remove any profile. */
export const restoreCountProvider = holder(0);

export const Profiles = {
  /** Stores a new or changed profile, making its label unique. */
  putProfile: writeThrough(profilesProvider, (profiles, profile: Profile) => {
    const stored = asStored(profilesTable, withUniqueLabel(profiles, profile));
    return { items: replaceOrInsert(profiles, stored), write: () => profilesDao.put(stored) };
  }),

  /** Applies a change to the latest version of a profile; does nothing if it was deleted. */
  updateProfile: writeThrough(
    profilesProvider,
    (profiles, id: bigint, change: (profile: Profile) => Profile) => {
      const profile = profiles.find((other) => other.id === id);
      if (!profile) return null;
      const stored = asStored(profilesTable, change(profile));
      return { items: replaceOrInsert(profiles, stored), write: () => profilesDao.put(stored) };
    },
  ),

  deleteProfile: writeThrough(profilesProvider, (profiles, id: bigint) => ({
    items: profiles.filter((profile) => profile.id !== id),
    write: () => profilesDao.delete(id),
  })),

  /** Uses only the order of the given profiles: their content may be stale. */
  reorderAll: writeThrough(profilesProvider, (profiles, order: readonly Profile[]) => {
    const places = new Map(order.map(({ id }, place) => [id, place]));
    const place = ({ id }: Profile) => places.get(id) ?? places.size;
    const items = profiles
      .toSorted((a, b) => place(a) - place(b))
      .map((profile, i) => ({ ...profile, order: i }));
    const moved = items.filter(({ id, order: now }) => profiles.find((old) => old.id === id)?.order !== now);
    return { items, write: () => profilesDao.put(...moved) };
  }),

  /** Replaces all profiles, keeping the given order. */
  replaceAll: writeThrough(profilesProvider, (_profiles, all: readonly Profile[]) => ({
    items: all.map((profile, order) => ({ ...profile, order })),
    write: () => profilesDao.replaceAll(all),
  })),
};

/** Numbers the label when another profile has it: "Work", "Work(1)". */
export function withUniqueLabel(profiles: readonly Profile[], profile: Profile): Profile {
  const taken = new Set(profiles.filter(({ id }) => id !== profile.id).map(({ label }) => label));
  let label = displayLabel(profile);
  if (!taken.has(label)) return profile;
  while (taken.has(label)) label = nextLabel(label);
  return { ...profile, label };
}

function nextLabel(label: string): string {
  const [ending, digits] = /\((\d+)\)$/.exec(label) ?? ['', '0'];
  return `${label.slice(0, label.length - ending.length)}(${BigInt(digits!) + 1n})`;
}
