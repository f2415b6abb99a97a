/** The road of one connect, from the tap on "start" to running traffic, and back. Its steps are in connect/. */
import { now } from '../../values/time.ts';
import { commonPrint } from '../common/app-log.ts';
import { action, Action } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import type { Mode } from '../models/core-settings.ts';
import { currentProfileProvider, profileProvider } from '../providers/current-profile.ts';
import { networkDetectionProvider } from '../providers/network-detection.ts';
import { CheckIpNum, isStartProvider, runTimeProvider } from '../providers/running.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  patchBraskConfigProvider,
} from '../providers/settings.ts';
import { profileInForceProvider } from '../providers/setup-input.ts';
import { applyProfile, applySettings } from './connect/apply-profile.ts';
import { connectCore } from './connect/connect-core.ts';
import { buildFinalConfig } from './connect/gather-config.ts';
import { runClockProvider } from './connect/run-clock.ts';
import { startVpn, stopVpn } from './connect/switch-vpn.ts';
import { proxiesActionProvider } from './proxies-action.ts';
import { safeRun, showError } from './safe-run.ts';

class SetupAction extends Action {
  /** The last start or stop that was asked for. The next one calls it off. */
  #statusChange: AbortController | null = null;
  #underWay = Promise.resolve();
  readonly #clock = this.get(runClockProvider);
  readonly #apply = debouncer();
  readonly #update = debouncer();

  /** Starts or stops the proxy; the last call counts. A start that fails says why and ends stopped. */
  updateStatus(start: boolean): Promise<void> {
    this.#statusChange?.abort();
    const signal = (this.#statusChange = new AbortController()).signal;
    const road = start ? this.#start(signal).catch(this.#giveUp(signal)) : this.#stop().catch(showError);
    return (this.#underWay = road);
  }

  async #start(signal: AbortSignal): Promise<void> {
    this.set(runTimeProvider, (time) => time ?? 0);
    await connectCore(this);
    this.#requireProfile();
    await applyProfile(this, { force: true });
    await startVpn(this, signal);
    await this.#startClock(signal);
  }

  async #stop(): Promise<void> {
    this.#clock.reset();
    await stopVpn(this);
    if (service.isConnected) await coreController.resetTraffic();
  }

  /** Without a profile the core would go on with the last one that it had. */
  #requireProfile(): void {
    if (!this.get(currentProfileProvider)) throw new Error(currentAppLocalizations().nullProfileDesc);
  }

  async #startClock(signal: AbortSignal): Promise<void> {
    const since = await service.runningSince();
    if (!signal.aborted) this.#clock.start(since ?? now());
  }

  /** What becomes of a start that was called off is the business of the later wish. */
  #giveUp(signal: AbortSignal) {
    return async (error: unknown) => {
      if (signal.aborted) return;
      showError(error);
      await this.updateStatus(false);
    };
  }

  /** At start-up: takes over a VPN that still runs, starts it when the user wants that, or only applies the profile. */
  async initStatus(): Promise<void> {
    const wasUserQuicker = this.#statusChange !== null;
    commonPrint.log(wasUserQuicker ? 'init status cancel' : 'init status');
    if (wasUserQuicker) await safeRun(() => connectCore(this));
    else if (this.get(isStartProvider) || this.get(appSettingProvider).autoRun) await this.updateStatus(true);
    else await this.prepareCore();
  }

  /** Connects the core and gives it the profile, so that its proxies can be seen and tested while all is stopped. */
  async prepareCore(): Promise<void> {
    await safeRun(async () => {
      await connectCore(this);
      await applyProfile(this, { force: true });
    });
  }

  /** Pauses a started proxy on an excluded Wi-Fi, and lets it go on elsewhere. */
  followSuspend(): Promise<void> {
    const signal = this.#statusChange?.signal;
    return (this.#underWay = this.#underWay.then(async () => {
      if (signal && this.get(isStartProvider) && service.isConnected)
        await startVpn(this, signal).catch(this.#giveUp(signal));
    }));
  }

  /** Applies a newly chosen profile. If it cannot be used, the one that the traffic still follows is chosen again. */
  async switchProfile(): Promise<void> {
    const chosen = this.get(currentProfileIdProvider);
    await applyProfile(this, { force: true }).catch(async (error: unknown) => {
      showError(error);
      await this.#underWay;
      if (!this.get(isStartProvider) || chosen !== this.get(currentProfileIdProvider)) return;
      const inForce = this.get(profileProvider(this.get(profileInForceProvider)));
      if (inForce) this.set(currentProfileIdProvider, inForce.id);
      else await this.updateStatus(false);
    });
  }

  /** After the current profile was changed. An unchanged one sends nothing. */
  applyProfileDebounce(): void {
    this.#apply.call(() => service.isConnected && applyProfile(this).catch(showError));
  }

  /** After the settings of the core were changed. */
  updateConfigDebounce(): void {
    this.#update.call(() => applySettings(this).catch(showError));
  }

  changeMode(mode: Mode): void {
    this.set(patchBraskConfigProvider, (config) => ({ ...config, mode }));
    if (mode === 'global') this.get(proxiesActionProvider).updateCurrentGroupName('GLOBAL');
    this.set(CheckIpNum.add);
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
