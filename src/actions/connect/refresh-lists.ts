/** A profile's provider lists are refreshed with it. */
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { errorText } from '../safe-run.ts';

/** Downloads the lists that are older than the current profile's file. The core must run that profile. */
export async function refreshOldLists({ get }: Access): Promise<void> {
  const updated = get(currentProfileProvider)?.lastUpdateDate?.us ?? 0;
  const refresh = async (name: string) => {
    const problem = await coreController.updateExternalProvider(name).catch(errorText);
    if (problem) commonPrint.log(`provider "${name}": ${problem}`, 'warning');
  };
  for (const { name, vehicleType, updateAt } of await coreController.getExternalProviders())
    if (vehicleType === 'HTTP' && updateAt.us < updated) void refresh(name);
}
