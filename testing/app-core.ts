/** The host's proxy core, connected as in the app, for tests of code that calls the core. */
import { bridge } from '../bridge/client.ts';
import { connectCore } from '../src/actions/connect/connect-core.ts';
import { newStore, type Store } from '../src/common/atoms.ts';
import { coreController } from '../src/core/core-controller.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../src/l10n/localizations.ts';
import { geoItems } from '../src/models/geo-data.ts';
import { profilesProvider } from '../src/providers/database/profiles.ts';
import { patchBraskConfigProvider } from '../src/providers/settings.ts';

/** Needs a connected host. Returns a store whose core is ready. */
export async function storeWithCore(): Promise<Store> {
  const store = newStore();
  store.set(appLocalizationsProvider, await loadAppLocalizations('en'));
  // Tests need no geo data, and the app leaves existing files alone.
  await Promise.all(geoItems.map(({ fileName }) => bridge.call('file.write', fileName, '')));
  await connectCore(store);
  return store;
}

/** Like `storeWithCore`, with the stored profiles, and a core that takes requests on this port. */
export async function storeWithProxy(port: number): Promise<Store> {
  const store = await storeWithCore();
  store.set(profilesProvider, await profilesProvider.query());
  store.set(patchBraskConfigProvider, (settings) => ({ ...settings, mixedPort: port }));
  await coreController.startListener();
  return store;
}
