/** Checks and requests the location and battery permissions, and stores the results. */
import { action, Action } from '../common/atoms.ts';
import { retry } from '../common/timing.ts';
import { app } from '../native/app.ts';
import { wifiSsidManager, type WifiSsidPermission } from '../native/wifi-ssid.ts';
import {
  batteryOptimizationDisableProvider,
  currentSSIDProvider,
  locationPermissionsProvider,
} from '../providers/device.ts';
import { Loading } from '../providers/screen-state.ts';
import { excludeSSIDsProvider } from '../providers/settings.ts';

class Permissions extends Action {
  /** Set when the user is sent to the battery settings: the next check retries until the change takes effect. */
  batteryCheckRequested = false;
  #isRequesting = false;

  /** Called at start-up and whenever the app resumes. */
  async refresh(): Promise<void> {
    await Promise.all([this.checkLocation(), this.checkBatteryOptimization()]);
  }

  async checkLocation(): Promise<void> {
    const result = await wifiSsidManager.checkPermission();
    const isFinal = this.get(locationPermissionsProvider) === 'permanentlyDenied' && result !== 'granted';
    if (!isFinal) await this.#note(result);
    if (result !== 'denied' || this.get(excludeSSIDsProvider).length === 0 || this.#isRequesting) return;
    this.#isRequesting = true;
    try {
      await this.requestLocation();
    } finally {
      this.#isRequesting = false;
    }
  }

  async requestLocation(): Promise<WifiSsidPermission> {
    const result = await wifiSsidManager.requestPermission();
    await this.#note(result);
    return result;
  }

  /** The Wi-Fi name needs the permission, and may have changed while the app was in the background. */
  async #note(permission: WifiSsidPermission): Promise<void> {
    this.set(locationPermissionsProvider, permission);
    if (permission === 'granted') this.set(currentSSIDProvider, await wifiSsidManager.getSsid());
  }

  async checkBatteryOptimization(): Promise<void> {
    const isRequested = this.batteryCheckRequested;
    if (isRequested) this.set(Loading.start, 'batteryOptimization');
    try {
      const isDisabled = await retry(
        () => app.isBatteryOptimizationDisabled(),
        (result) => !result,
        { maxAttempts: isRequested ? 5 : 1, delay: 500 },
      );
      this.set(batteryOptimizationDisableProvider, isDisabled);
    } finally {
      if (isRequested) void this.set(Loading.stop, 'batteryOptimization');
      this.batteryCheckRequested = false;
    }
  }
}

export const permissionsProvider = action(Permissions);
