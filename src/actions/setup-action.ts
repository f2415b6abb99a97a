/** The road of one connect, from the tap on "start" to running traffic, and back. */
import { now } from '../../values/time.ts';
import { commonPrint } from '../common/app-log.ts';
import { action, Action } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import type { Mode } from '../models/core-settings.ts';
import { Traffic } from '../models/traffic.ts';
import { showNotifier } from '../navigation/messages.ts';
import { totalTrafficProvider, Traffics } from '../providers/activity.ts';
import { networkDetectionProvider } from '../providers/network-detection.ts';
import { CheckIpNum, isStartProvider, runTimeProvider, suspendProvider } from '../providers/running.ts';
import { appSettingProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { updateParamsProvider } from '../providers/setup-input.ts';
import { applyProfile } from './connect/apply-profile.ts';
import { connectCore } from './connect/connect-core.ts';
import { buildFinalConfig } from './connect/gather-config.ts';
import { startClock } from './connect/run-clock.ts';
import { proxiesActionProvider } from './proxies-action.ts';
import { errorText, safeRun } from './safe-run.ts';

class SetupAction extends Action {
  /** Counts starts and stops: after each wait a start looks whether it is still the last word. */
  #lastWish = 0;
  #stopClock = () => {};
  readonly #apply = debouncer();
  readonly #update = debouncer();

  async updateStatus(start: boolean): Promise<void> {
    const wish = ++this.#lastWish;
    const isWanted = () => wish === this.#lastWish;
    if (!start) return this.#stop();

    this.set(runTimeProvider, (time) => time ?? 0);
    if (!(await connectCore(this))) return this.#giveUp(isWanted, '');
    if (!isWanted()) return;
    let problem: string | null = null;
    try {
      await applyProfile(this, {
        force: true,
        besideSetup: async () => void (problem = await this.#startVpn(isWanted)),
      });
    } catch (error) {
      // The VPN may run all the same, on the configuration that was in force before.
      if (problem !== '') return this.#giveUp(isWanted, errorText(error));
      showNotifier(errorText(error));
    }
    if (problem) this.#giveUp(isWanted, problem);
  }

  /** Answers an empty text, or why traffic cannot flow. */
  async #startVpn(isWanted: () => boolean): Promise<string> {
    const texts = currentAppLocalizations();
    if (!isWanted()) return '';
    if (!this.get(suspendProvider)) {
      if (!(await coreController.startListener())) return texts.startFailed;
      if (!isWanted()) return '';
      if (!(await service.startVpn())) return texts.startFailed;
    }
    const since = await service.runningSince();
    if (!isWanted()) return '';
    this.#stopClock();
    this.#stopClock = startClock(this, since ?? now());
    return '';
  }

  #giveUp(isWanted: () => boolean, problem: string): void {
    showNotifier(problem);
    if (isWanted()) void this.updateStatus(false);
  }

  async #stop(): Promise<void> {
    this.clearRunState();
    if (!service.isConnected) return;
    await coreController.stopListener();
    await service.stopVpn();
    void coreController.resetTraffic();
  }

  /** Shows the proxy as stopped, as it is after a stop and after a crash of the core. */
  clearRunState(): void {
    this.#stopClock();
    this.#stopClock = () => {};
    this.set(runTimeProvider, null);
    this.set(Traffics.clear);
    this.set(totalTrafficProvider, Traffic());
    this.set(CheckIpNum.add);
  }

  /** At start-up: takes over a VPN that still runs, starts it when the user wants that, or only applies the profile. */
  async initStatus(): Promise<void> {
    if (this.#lastWish > 0) return commonPrint.log('init status cancel');
    commonPrint.log('init status');
    const isRunning = (await service.runningSince()) !== null;
    if (isRunning || this.get(appSettingProvider).autoRun) return this.updateStatus(true);
    await this.applyProfile({ force: true });
  }

  /** Pauses the listener and the VPN of a started proxy, or lets them go on. */
  async suspend(isSuspended: boolean): Promise<void> {
    if (!this.get(isStartProvider)) return;
    if (isSuspended) {
      await coreController.stopListener();
      await service.stopVpn();
    } else if (await coreController.startListener()) {
      if (this.get(isStartProvider) && !this.get(suspendProvider)) await service.startVpn();
      else await coreController.stopListener();
    }
    this.set(CheckIpNum.add);
  }

  /** Gives the core the current profile, and shows an error. */
  async applyProfile({ force = false, silence = false } = {}): Promise<void> {
    await safeRun(() => applyProfile(this, { force, silence }));
  }

  applyProfileDebounce({ force = false } = {}): void {
    this.#apply.call(() => this.applyProfile({ force, silence: true }));
  }

  changeMode(mode: Mode): void {
    this.set(patchBraskConfigProvider, (config) => ({ ...config, mode }));
    if (mode === 'global') this.get(proxiesActionProvider).updateCurrentGroupName('GLOBAL');
    this.set(CheckIpNum.add);
  }

  /** Hands changed settings to the running core. */
  updateConfigDebounce(): void {
    this.#update.call(() =>
      safeRun(async () => {
        const { tun, ...params } = this.get(updateParamsProvider);
        const problem = await coreController.updateConfig({ ...params, tun: { ...tun, enable: false } });
        if (problem) throw new Error(problem);
      }),
    );
  }

  /** The final configuration of any profile, to read. Fails with the reason. */
  async generateProfileConfig(profileId: bigint): Promise<string> {
    return (await buildFinalConfig(this, profileId)).yaml;
  }

  retryIpCheck(): void {
    const { ipInfo, isLoading } = this.get(networkDetectionProvider);
    if (!ipInfo && !isLoading) this.set(CheckIpNum.add);
  }
}

export const setupActionProvider = action(SetupAction);
