/** Refreshes what the core fetches from outside: providers, one, all or from a file, and geo data. */
import { bridge } from '../../bridge/client.ts';
import { action, Action } from '../common/atoms.ts';
import { isUrl } from '../common/http/address.ts';
import { coreController } from '../core/core-controller.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import type { GeoItem } from '../models/geo-data.ts';
import type { ExternalProvider } from '../models/proxies.ts';
import { showAllUpdatingMessagesDialog, type UpdatingMessage } from '../navigation/messages.ts';
import { Providers, providersProvider } from '../providers/proxies.ts';
import { patchBraskConfigProvider } from '../providers/settings.ts';
import { isForeignFile } from './own-files.ts';
import { pickContent } from './pick-content.ts';
import { proxiesActionProvider } from './proxies-action.ts';
import { errorText, safeRun } from './safe-run.ts';
import { textOfBytes } from './text-import.ts';

class ResourcesAction extends Action {
  /** All at once. What failed is shown together at the end. */
  async updateProviders(): Promise<void> {
    const proxies = this.get(proxiesActionProvider);
    const failures: UpdatingMessage[] = [];
    await Promise.all(
      this.get(providersProvider).map(async (provider) => {
        const text = await proxies.updateProvider(provider).catch(errorText);
        if (text) failures.push({ label: provider.name, text });
      }),
    );
    proxies.updateGroupsDebounce();
    if (failures.length > 0) void showAllUpdatingMessagesDialog(failures);
  }

  async updateProvider(provider: ExternalProvider): Promise<void> {
    const proxies = this.get(proxiesActionProvider);
    await safeRun(async () => failWith(await proxies.updateProvider(provider)), { silence: false });
    proxies.updateGroupsDebounce();
  }

  /** Gives the provider the content of a file that the user picks. */
  async sideLoadProvider(provider: ExternalProvider): Promise<void> {
    await safeRun(async () => {
      const file = await pickContent();
      if (file && provider.path !== null) await this.#sideLoad(provider.name, provider.path, file.bytes);
    });
    this.get(proxiesActionProvider).updateGroupsDebounce();
  }

  /** The old file stays until the core has accepted the new content. */
  async #sideLoad(name: string, path: string, bytes: Uint8Array): Promise<void> {
    if (!isForeignFile(path)) throw new Error(currentAppLocalizations().providerFileProtected);
    failWith(await coreController.sideLoadExternalProvider(name, textOfBytes(bytes)));
    await bridge.call('file.write', path, bytes);
    this.set(Providers.setProvider, await coreController.getExternalProvider(name));
  }

  /** Size and age of a geo database; nothing when it is missing or cannot be read. */
  geoFile({ fileName }: GeoItem) {
    return bridge.call('file.stat', fileName).catch(() => null);
  }

  /** Has the core download a geo database again. */
  async updateGeoData({ label, fileName }: GeoItem): Promise<void> {
    await safeRun(async () => failWith(await coreController.updateGeoData(label, fileName)), {
      silence: false,
    });
  }

  /** The core takes the new address over with its next set-up. */
  async changeGeoUrl({ label, key }: GeoItem, url: string): Promise<void> {
    await safeRun(
      () => {
        if (!isUrl(url)) throw new Error('Invalid url');
        this.set(patchBraskConfigProvider, (patch) => ({
          ...patch,
          geoXUrl: { ...patch.geoXUrl, [key]: url },
        }));
      },
      { title: label, silence: false },
    );
  }
}

function failWith(problem: string): void {
  if (problem) throw new Error(problem);
}

export const resourcesActionProvider = action(ResourcesAction);
