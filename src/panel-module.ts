/** The start-up hooks of a brand's panel module. The base app knows the module only through this file. */
import type { ComponentType } from 'react';
import { host } from '../bridge/client.ts';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';
import { isShellEnabled } from './common/brand.ts';

/** Listed in the order start-up uses them. For an omitted hook, the base app uses its default or does nothing. */
export interface PanelModule {
  /** Called first, so that start-up failures can be reported. */
  startCrashReports?(): Promise<void>;
  /** Blocks the first screen, so it must use local data only. */
  bootstrap?(store: Store): Promise<void>;
  /** Rendered above everything else, for the module's toasts. */
  Overlay?: ComponentType;
  /** Runs alongside the first screen; does the network work. */
  bootstrapAsync?(store: Store): Promise<void>;
  /** Called after `bootstrapAsync`, even if it failed. Unblocks code waiting for the first endpoint. */
  finishStartup?(store: Store): void;
  /** Replaces the disclaimer. Returns whether the user agreed. */
  showWelcome?: (store: Store) => Promise<boolean>;
  reportFailure?(stage: string, error: unknown): void;
}

/** Loads the module and starts its crash reports. The base app has none. */
export async function loadPanelModule(): Promise<PanelModule> {
  if (!host.facts.brand) return {};
  const { XboardModule } = await import('./xboard/start.ts');
  await XboardModule.startCrashReports?.();
  return XboardModule;
}

export async function loadHomeScreen(): Promise<ComponentType> {
  if (isShellEnabled()) return (await import('./xboard/shell/XboardAppShell.tsx')).XboardAppShell;
  return (await import('./views/home/HomePage.tsx')).HomePage;
}

/** A failure of the module never stops the app. */
export async function runPanelPhase(
  panel: PanelModule,
  phase: 'bootstrap' | 'bootstrapAsync',
  store: Store,
): Promise<void> {
  try {
    await panel[phase]?.(store);
  } catch (error) {
    commonPrint.log(`${phase} swallowed: ${String(error)}`, 'warning');
    panel.reportFailure?.(`${phase} swallowed`, error);
  }
  if (phase === 'bootstrapAsync') panel.finishStartup?.(store);
}
