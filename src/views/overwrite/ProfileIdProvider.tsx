/** Hands the profile under override to every page below. */
import { useAtomValue } from 'jotai';
import { createContext, useContext, type ReactNode } from 'react';
import { BraskConfig } from '../../models/profile-config.ts';
import { braskConfigProvider } from '../../providers/overwrite.ts';

const ProfileId = createContext<bigint | undefined>(undefined);

/** What opens over the page around it needs one of its own. */
export function ProfileIdProvider({ profileId, children }: { profileId: bigint; children: ReactNode }) {
  return <ProfileId value={profileId}>{children}</ProfileId>;
}

export function useProfileId(): bigint {
  const id = useContext(ProfileId);
  if (id === undefined) throw new Error('Only inside a ProfileIdProvider');
  return id;
}

const unknown = BraskConfig();

/** The profile's own configuration. Nothing is in it until the core has read it. */
export const useProfileConfig = (): BraskConfig =>
  useAtomValue(braskConfigProvider(useProfileId())).value ?? unknown;
