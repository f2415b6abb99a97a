/** The current profile and its selections, profiles by ID, and the state of the profile list. */
import { atomFamily } from 'jotai-family';
import { derived } from '../common/atoms.ts';
import type { OverwriteType } from '../models/overwrite.ts';
import type { Profile } from '../models/profile.ts';
import { profilesProvider } from './database/profiles.ts';
import { currentProfileIdProvider } from './settings.ts';
import { contentWidthProvider } from './view.ts';

/**
 * Null when the ID is null or no profile in the list has it.
 */
export const profileProvider = atomFamily((id: bigint | null) =>
  derived((get): Profile | null => get(profilesProvider).find((profile) => profile.id === id) ?? null),
);
/**
 * Follows both a switch to another profile and a change within the current one.
 */
export const currentProfileProvider = derived((get) => get(profileProvider(get(currentProfileIdProvider))));

/** The selected proxy of each group. */
export const selectedMapProvider = derived(
  (get): ReadonlyMap<string, string> => get(currentProfileProvider)?.selectedMap ?? new Map<string, string>(),
);
export const unfoldSetProvider = derived(
  (get): ReadonlySet<string> => get(currentProfileProvider)?.unfoldSet ?? new Set<string>(),
);
/**
 * A missing profile counts as 'standard'.
 */
export const overwriteTypeProvider = atomFamily((id: bigint | null) =>
  derived((get): OverwriteType => get(profileProvider(id))?.overwriteType ?? 'standard'),
);

const columnWidth = 280;

/**
 * `columns` is how many full columns fit, but at least one: a width of 900 gives 3, and a width of
 * 200 gives 1 rather than 0.
 */
export const profilesStateProvider = derived((get) => ({
  profiles: get(profilesProvider),
  currentProfileId: get(currentProfileIdProvider),
  columns: Math.max(1, Math.floor(get(contentWidthProvider) / columnWidth)),
}));
