/** Provides the id of the profile being overridden to the components below. */
import { useAtomValue } from 'jotai';
import { createContext, useContext, type ReactNode } from 'react';
import { BraskConfig } from '../../models/profile-config.ts';
import { braskConfigProvider } from '../../providers/overwrite.ts';

const ProfileId = createContext<bigint | undefined>(undefined);

/** Routes are rendered outside their opener's tree, so each needs its own provider. */
export function ProfileIdProvider({ profileId, children }: { profileId: bigint; children: ReactNode }) {
  return <ProfileId value={profileId}>{children}</ProfileId>;
}

export function useProfileId(): bigint {
  const id = useContext(ProfileId);
  if (id === undefined) throw new Error('Must be used inside a ProfileIdProvider');
  return id;
}

const unknown = BraskConfig();

/** Returns the profile's own configuration, which is empty until the core has read it. */
export const useProfileConfig = (): BraskConfig =>
  useAtomValue(braskConfigProvider(useProfileId())).value ?? unknown;
