/** Where a brand's panel module takes part in start-up. The base app knows it only through this file. */
import type { ComponentType } from 'react';
import { host } from '../bridge/client.ts';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';
import { isShellEnabled } from './common/brand.ts';

/** In the order in which start-up asks for it. What is left out, the base app does in its own way or not at all. */
export interface PanelModule {
  /** Before anything else, so that a failure of start-up can be reported. */
  startCrashReports?(): Promise<void>;
  /** Before the first screen, which waits for it: only what is on the device. */
  bootstrap?(store: Store): Promise<void>;
  /** Drawn above everything else, for the module's toasts. */
  Overlay?: ComponentType;
  /** Beside the first screen: what the network adds. */
  bootstrapAsync?(store: Store): Promise<void>;
  /** After that, also when it has failed: releases all who wait for the first endpoint. */
  finishStartup?(store: Store): void;
  /** In place of the disclaimer. Answers whether the user agreed. */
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
