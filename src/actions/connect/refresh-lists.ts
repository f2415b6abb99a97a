/** The core downloads a profile's provider lists by their intervals. The user can have them refreshed with the profile. */
import { now } from '../../../values/time.ts';
import { commonPrint } from '../../common/app-log.ts';
import { holder, type Access } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { errorText } from '../safe-run.ts';

/** In microseconds since 1970, by profile. */
const requestsProvider = holder<ReadonlyMap<bigint, number>>(new Map());

/** Call when the user asks for a profile to be updated. Its lists follow once the core runs it. */
export function requestLists({ set }: Access, profileId: bigint | null): void {
  if (profileId !== null) set(requestsProvider, (requests) => new Map(requests).set(profileId, now().us));
}

/** Downloads the lists that are older than the user's last request. */
export async function refreshOldLists({ get }: Access): Promise<void> {
  const requested = get(requestsProvider).get(get(currentProfileIdProvider) ?? -1n);
  if (requested === undefined) return;
  const refresh = async (name: string) => {
    const problem = await coreController.updateExternalProvider(name).catch(errorText);
    if (problem) commonPrint.log(`provider "${name}": ${problem}`, 'warning');
  };
  for (const { name, vehicleType, updateAt } of await coreController.getExternalProviders())
    if (vehicleType === 'HTTP' && updateAt.us < requested) void refresh(name);
}
