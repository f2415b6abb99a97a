import { coreController } from '../core/core-controller.ts';

/** Crashes the core, to test the app's recovery. */
export const crashCore = () => coreController.crash();
