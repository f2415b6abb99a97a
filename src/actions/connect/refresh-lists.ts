/** The core keeps a profile's provider lists up to date. The user can have them updated with the profile. */
import { atom } from 'jotai';
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { errorText } from '../safe-run.ts';

/** The profiles for which the user has asked, until the core runs them. */
const requestedProvider = atom(() => new Set<bigint>());

/** Call when the user asks for a profile to be updated. */
export function requestLists({ get }: Access, profileId: bigint | null): void {
  if (profileId !== null) get(requestedProvider).add(profileId);
}

/** Call when the core runs the profile. */
export async function sendListRequest({ get }: Access, profileId: bigint): Promise<void> {
  if (!get(requestedProvider).delete(profileId)) return;
  const update = async (name: string) => {
    const problem = await coreController.updateExternalProvider(name).catch(errorText);
    if (problem) commonPrint.log(`provider "${name}": ${problem}`, 'warning');
  };
  for (const { name, vehicleType } of await coreController.getExternalProviders())
    if (vehicleType === 'HTTP') void update(name);
}
