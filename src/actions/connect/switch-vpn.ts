/** Turns the core's listener and the host's VPN on and off, always the listener first. */
import { atom } from 'jotai';
import type { Access } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import { coreController } from '../../core/core-controller.ts';
import { service } from '../../core/service.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { CheckIpNum, isListeningProvider, suspendProvider } from '../../providers/running.ts';
import { connectCore, disconnectCore } from './connect-core.ts';

/** A start waits for earlier stops. A stop only aborts a start and never waits for it, since it may hang. */
const stopsProvider = atom(() => serialQueue());

/** On an excluded Wi-Fi network it stops the VPN instead. Throws if traffic cannot flow or the signal is aborted. */
export async function startVpn(access: Access, signal: AbortSignal): Promise<void> {
  const { get, set } = access;
  await get(stopsProvider)(() => {});
  const steps = [
    // The core has logged the reason, which is shown. An empty message adds nothing to it.
    { run: coreController.startListener, failure: '' },
    { run: service.startVpn, failure: currentAppLocalizations().startFailed },
  ];
  for (const { run, failure } of steps) {
    signal.throwIfAborted();
    if (get(suspendProvider)) return stopVpn(access);
    if (!(await run())) throw new Error(failure);
  }
  signal.throwIfAborted();
  set(isListeningProvider, service.isConnected);
  set(CheckIpNum.add);
}

export function stopVpn(access: Access): Promise<void> {
  const { get, set } = access;
  set(isListeningProvider, false);
  set(CheckIpNum.add);
  return get(stopsProvider)(async () => {
    // Right after a reload the VPN runs although the core is not connected yet.
    if (!service.isConnected && !(await service.runningSince())) return;
    await stopListener(access);
    await service.stopVpn();
  });
}

/** A core that does not confirm the stop is shut down, which is sure to close its port. */
async function stopListener(access: Access): Promise<void> {
  if (!service.isConnected) await Promise.allSettled([connectCore(access)]);
  if (!(await coreController.stopListener()) && service.isConnected) await disconnectCore(access);
}
