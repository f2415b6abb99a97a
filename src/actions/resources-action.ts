/** Refreshes the core's external resources: providers (one, all, or from a file) and geo data. */
import { bridge } from '../../bridge/client.ts';
import { action, Action } from '../common/atoms.ts';
import { isUrl } from '../common/http/url.ts';
import { coreController } from '../core/core-controller.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import type { GeoItem } from '../models/geo-data.ts';
import type { ExternalProvider } from '../models/proxies.ts';
import { showAllUpdatingMessagesDialog, type UpdatingMessage } from '../navigation/messages.ts';
import { Providers, providersProvider } from '../providers/proxies.ts';
import { patchBraskConfigProvider } from '../providers/settings.ts';
import { activeSettingsProvider } from '../providers/setup-input.ts';
import { applyProfile } from './connect/apply-profile.ts';
import { isForeignFile } from './own-files.ts';
import { pickContent } from './pick-content.ts';
import { proxiesActionProvider } from './proxies-action.ts';
import { errorText, safeRun } from './safe-run.ts';
import { textOfBytes } from './text-import.ts';

class ResourcesAction extends Action {
  /** Refreshes all providers in parallel, then shows the failures together. */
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

  /** Loads the provider's content from a file that the user picks. */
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

  /** Size and modification time of a geo database; null if it is missing or cannot be read. */
  geoFile({ fileName }: GeoItem) {
    return bridge.call('file.stat', fileName).catch(() => null);
  }

  /** Makes the core download a geo database again. */
  async updateGeoData(item: GeoItem): Promise<void> {
    await safeRun(() => this.#updateGeoData(item), { silence: false });
  }

  async #updateGeoData({ label, key, fileName }: GeoItem): Promise<void> {
    // The core downloads from the URL in its configuration, which an edit reaches only with a set-up.
    if (this.get(activeSettingsProvider)?.geoXUrl[key] !== this.get(patchBraskConfigProvider).geoXUrl[key])
      await applyProfile(this, { force: true });
    failWith(await coreController.updateGeoData(label, fileName));
  }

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
