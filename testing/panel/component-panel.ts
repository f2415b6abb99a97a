/** The panel module on a real host against a test panel, for component tests. Cleans up after the test. */
import { onTestFinished } from 'vitest';
import { commands } from 'vitest/browser';
import type { BrandValues } from '../../bridge/contract.ts';
import { connectComponentHost } from '../component-host.ts';
import { signIn, startModule } from './start-module.ts';
import type { Panel } from './start-panel.ts';

/**
 * Runs a function on the panel, which lives in Node. It is sent as source code, so it cannot capture
 * variables: pass what it needs as `argument`. The argument and the result are sent as JSON.
 */
type OnPanel = <R, A = undefined>(
  work: (panel: Panel, argument: A) => R,
  argument?: A,
) => Promise<Awaited<R>>;

interface Options {
  /** Signs in with this account. */
  email?: string;
  /** Overrides individual values of the panel's brand. */
  brand?: BrandValues;
  /** Runs on the panel before the app starts, in the same way as with `onPanel`. */
  prepare?(this: void, panel: Panel): unknown;
}

export async function startComponentPanel({ email, brand, prepare }: Options = {}) {
  const { url, brand: panelBrand } = await commands.startPanel();
  const onPanel: OnPanel = (work, argument) => commands.onPanel(url, String(work), argument) as never;
  if (prepare) await onPanel(prepare);
  const host = await connectComponentHost({ brand: { ...panelBrand, ...brand } });
  onTestFinished(async () => {
    await host.stop();
    await commands.stopPanel(url);
  });
  const store = await startModule();
  if (email) await signIn(store, email);
  return { url, onPanel, host, store };
}
