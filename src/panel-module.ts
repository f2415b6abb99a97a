/** Where a brand's panel module takes part in start-up. The base app knows it only through this file. */
import type { ComponentType } from 'react';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';

/** In the order in which start-up asks for it. What is left out, the base app does in its own way or not at all. */
export interface PanelModule {
  /** Before anything else, so that a failure of start-up can be reported. */
  startCrashReports?(): Promise<void>;
  /** Before the first screen, which waits for it: only what is on the device. */
  bootstrap?(store: Store): Promise<void>;
  /** The home screen, in place of the base home page. */
  Shell?: ComponentType;
  /** Beside the first screen: what the network adds. */
  bootstrapAsync?(store: Store): Promise<void>;
  /** After that, also when it has failed: releases all who wait for the first endpoint. */
  finishStartup?(): void;
  /** In place of the disclaimer. Answers whether the user agreed. */
  showWelcome?: () => Promise<boolean>;
  reportFailure?(stage: string, error: unknown): void;
}

/** This build has none. */
export const panelModule: PanelModule = {};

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
  if (phase === 'bootstrapAsync') panel.finishStartup?.();
}
