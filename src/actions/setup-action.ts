/** The connect and disconnect flows, from the tap on "start" to flowing traffic. The steps are in connect/. */
import { atom } from 'jotai';
import { now } from '../../values/time.ts';
import { commonPrint } from '../common/app-log.ts';
import { action, Action, holder } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { appLocalizationsProvider } from '../l10n/localizations.ts';
import type { Mode } from '../models/core-settings.ts';
import { currentProfileProvider, profileProvider } from '../providers/current-profile.ts';
import { networkDetectionProvider } from '../providers/network-detection.ts';
import { CheckIpNum, isStartProvider, runTimeProvider } from '../providers/running.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  patchBraskConfigProvider,
} from '../providers/settings.ts';
import { activeProfileIdProvider } from '../providers/setup-input.ts';
import { applyProfile, isCoreUpToDate } from './connect/apply-profile.ts';
import { connectCore } from './connect/connect-core.ts';
import { buildFinalConfig } from './connect/gather-config.ts';
import { runClockProvider } from './connect/run-clock.ts';
import { startVpn, stopVpn } from './connect/switch-vpn.ts';
import { proxiesActionProvider } from './proxies-action.ts';
import { safeRun, showError } from './safe-run.ts';

/** Says why there is nothing to start. A panel with a shell replaces it at start-up, since nobody can add a profile there. */
export const noProfileTextProvider = holder(atom((get) => get(appLocalizationsProvider).nullProfileDesc));

class SetupAction extends Action {
  /** The latest requested start or stop. The next one aborts it. */
  #statusChange: AbortController | null = null;
  #inFlight = Promise.resolve();
  #recovery: Promise<void> | null = null;
  readonly #clock = this.get(runClockProvider);
  readonly #apply = debouncer();
  readonly #applyAfterStart = debouncer();

  /** Starts or stops the proxy; the last call wins. A failed start shows the error and ends up stopped. */
  updateStatus(start: boolean): Promise<void> {
    this.#statusChange?.abort();
    this.#applyAfterStart.cancel();
    const signal = (this.#statusChange = new AbortController()).signal;
    const flow = start ? this.#start(signal).catch(this.#giveUp(signal)) : this.#stop().catch(showError);
    return (this.#inFlight = flow);
  }

  async #start(signal: AbortSignal): Promise<void> {
    this.set(runTimeProvider, (time) => time ?? 0);
    await connectCore(this);
    this.#requireProfile();
    // Building a large profile takes seconds. Traffic waits for it only if the core might run another one.
    const canListenFirst = isCoreUpToDate(this);
    if (!canListenFirst) await applyProfile(this, { force: true, signal });
    await startVpn(this, signal);
    await this.#startClock(signal);
    if (canListenFirst && !signal.aborted)
      this.#applyAfterStart.call(
        () => service.isConnected && applyProfile(this, { force: true }).catch(showError),
      );
  }

  async #stop(): Promise<void> {
    this.#clock.reset();
    await stopVpn(this);
    if (service.isConnected) await coreController.resetTraffic();
  }

  /** Without a profile the core would keep running its previous one. */
  #requireProfile(): void {
    if (!this.get(currentProfileProvider)) throw new Error(this.get(this.get(noProfileTextProvider)));
  }

  async #startClock(signal: AbortSignal): Promise<void> {
    const since = await service.runningSince();
    if (!signal.aborted) this.#clock.start(since ?? now());
  }

  /** Ignores errors of an aborted start; the newer request owns the state. */
  #giveUp(signal: AbortSignal) {
    return async (error: unknown) => {
      if (signal.aborted) return;
      showError(error);
      await this.updateStatus(false);
    };
  }

  /** At start-up: takes over a running VPN, starts it if auto-run is on, or only applies the profile. */
  async initStatus(): Promise<void> {
    const wasUserQuicker = this.#statusChange !== null;
    commonPrint.log(wasUserQuicker ? 'init status cancel' : 'init status');
    if (wasUserQuicker) await safeRun(() => connectCore(this));
    else if (this.get(isStartProvider) || this.get(appSettingProvider).autoRun) await this.updateStatus(true);
    else await this.prepareCore();
  }

  /** Connects the core and applies the profile, so that its proxies can be listed and tested while stopped. */
  async prepareCore(): Promise<void> {
    await safeRun(async () => {
      await connectCore(this);
      await applyProfile(this, { force: true });
    });
  }

  /**
   * Call before using the core's proxies, because a crashed core comes back only with the next start. Returns whether the
   * core has a profile; if not, the user has been shown why.
   */
  async recoverCore(): Promise<boolean> {
    const hasProfile = () => service.isConnected && this.get(activeProfileIdProvider) !== null;
    if (!hasProfile()) await (this.#recovery ??= this.prepareCore().finally(() => (this.#recovery = null)));
    return hasProfile();
  }

  /** Pauses a started proxy on an excluded Wi-Fi network, and resumes it elsewhere. */
  followSuspend(): Promise<void> {
    const signal = this.#statusChange?.signal;
    return (this.#inFlight = this.#inFlight.then(async () => {
      if (signal && this.get(isStartProvider) && service.isConnected)
        await startVpn(this, signal).catch(this.#giveUp(signal));
    }));
  }

  /** Applies a newly selected profile. On failure, switches back to the one that the core still runs. */
  async switchProfile(): Promise<void> {
    const chosen = this.get(currentProfileIdProvider);
    // After a crash there is no core yet.
    const switched = connectCore(this).then(() => applyProfile(this, { force: true }));
    await switched.catch(async (error: unknown) => {
      showError(error);
      await this.#inFlight;
      if (chosen !== this.get(currentProfileIdProvider)) return;
      const active = this.get(profileProvider(this.get(activeProfileIdProvider)));
      if (active) this.set(currentProfileIdProvider, active.id);
      else if (this.get(isStartProvider)) await this.updateStatus(false);
    });
  }

  /** Call after the current profile has changed. Sends nothing if the configuration is the same. */
  applyProfileDebounce(): void {
    this.#apply.call(() => service.isConnected && applyProfile(this).catch(showError));
  }

  /** Setting the current mode again only checks the IP. After a change, that waits until the core has the new mode. */
  changeMode(mode: Mode): void {
    if (mode === this.get(patchBraskConfigProvider).mode) this.set(CheckIpNum.add);
    this.set(patchBraskConfigProvider, (config) => ({ ...config, mode }));
    if (mode === 'global') this.get(proxiesActionProvider).updateCurrentGroupName('GLOBAL');
  }

  /** Builds the final configuration of any profile, for display. Throws on failure. */
  generateProfileConfig(profileId: bigint): Promise<string> {
    return buildFinalConfig(this, profileId);
  }

  retryIpCheck(): void {
    const { ipInfo, isLoading } = this.get(networkDetectionProvider);
    if (!ipInfo && !isLoading) this.set(CheckIpNum.add);
  }
}

export const setupActionProvider = action(SetupAction);
