/*
 * Runs both start-up phases with hooks that reject, and collects reports and the finish call in
 * one list, so that their order is checked too.
 */
import { expect, test } from 'vitest';
import { newStore } from './common/atoms.ts';
import { runPanelPhase, type PanelModule } from './panel-module.ts';

test('a failing module is reported, and start-up still finishes', async () => {
  const received: string[] = [];
  const fail = () => Promise.reject(new Error('no network'));
  const panel: PanelModule = {
    bootstrap: fail,
    bootstrapAsync: fail,
    finishStartup: () => void received.push('finished'),
    reportFailure: (stage) => void received.push(stage),
  };
  await runPanelPhase(panel, 'bootstrap', newStore());
  // Only this phase calls `finishStartup`, and it does so after the catch block.
  await runPanelPhase(panel, 'bootstrapAsync', newStore());
  expect(received).toEqual(['bootstrap swallowed', 'bootstrapAsync swallowed', 'finished']);
});
