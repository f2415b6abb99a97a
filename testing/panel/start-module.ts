/** Starts the app's state and the panel module as `main.tsx` does, without a screen. Runs in Node and in the browser. */
import { onTestFinished } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import type { Store } from '../../src/common/atoms.ts';
import { geoItems } from '../../src/models/geo-data.ts';
import { runPanelPhase } from '../../src/panel-module.ts';
import { loadState } from '../../src/load-state.ts';
import { authStateNotifierProvider } from '../../src/xboard/session/session.ts';
import { XboardModule } from '../../src/xboard/start.ts';
import { moduleLifetimeProvider } from '../../src/xboard/state.ts';

/** Needs a connected host with a brand. Call it again, after `stopModule`, to restart the app on the same data. */
export async function startModule(): Promise<Store> {
  // Tests need no geo data, and the app leaves existing files alone.
  await Promise.all(geoItems.map(({ fileName }) => bridge.call('file.write', fileName, new Uint8Array(1))));
  const store = await loadState();
  onTestFinished(() => stopModule(store));
  await XboardModule.bootstrap?.(store);
  await runPanelPhase(XboardModule, 'bootstrapAsync', store);
  return store;
}

export const stopModule = (store: Store) => store.get(moduleLifetimeProvider).abort();

export async function signIn(store: Store, email: string, password = 'password'): Promise<void> {
  const outcome = await store.get(authStateNotifierProvider).signIn(email, password);
  if (outcome.$kind !== 'signedIn') throw new Error(`The sign-in failed: ${JSON.stringify(outcome)}`);
}
