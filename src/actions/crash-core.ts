import { coreController } from '../core/core-controller.ts';

/** Makes the core crash, to see what the app does then. */
export const crashCore = () => coreController.crash();
