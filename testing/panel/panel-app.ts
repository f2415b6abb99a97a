/** The panel module on a real host against a test panel, for tests in Node. Cleans up after the test. */
import { onTestFinished } from 'vitest';
import type { BrandValues } from '../../bridge/contract.ts';
import { connectHost } from '../start-host.ts';
import { signIn, startModule } from './start-module.ts';
import { startPanel, type Panel } from './start-panel.ts';

interface Options {
  /** Signs in with this account. */
  email?: string;
  /** A panel that the test has prepared. */
  panel?: Panel;
  /** Overrides individual values of the panel's brand. */
  brand?: BrandValues;
}

export async function startPanelApp(options: Options = {}) {
  const panel = options.panel ?? (await startPanel());
  const host = await connectHost({ brand: { ...panel.brand, ...options.brand } });
  onTestFinished(async () => {
    await host.stop();
    await panel.stop();
  });
  const store = await startModule();
  if (options.email) await signIn(store, options.email);
  return { panel, host, store };
}
