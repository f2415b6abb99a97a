/** Asks the phone for the location and battery permissions, and notes the answers. */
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
  /** Set when the user is sent to the battery settings: the next check gives them time to take effect. */
  batteryCheckRequested = false;
  #isRequesting = false;

  /** At start-up and whenever the app is shown again. */
  async refresh(): Promise<void> {
    await Promise.all([this.checkLocation(), this.checkBatteryOptimization()]);
  }

  async checkLocation(): Promise<void> {
    const answer = await wifiSsidManager.checkPermission();
    const isFinal = this.get(locationPermissionsProvider) === 'permanentlyDenied' && answer !== 'granted';
    if (!isFinal) await this.#note(answer);
    if (answer !== 'denied' || this.get(excludeSSIDsProvider).length === 0 || this.#isRequesting) return;
    this.#isRequesting = true;
    try {
      await this.requestLocation();
    } finally {
      this.#isRequesting = false;
    }
  }

  async requestLocation(): Promise<WifiSsidPermission> {
    const answer = await wifiSsidManager.requestPermission();
    await this.#note(answer);
    return answer;
  }

  /** With the permission the name of the Wi-Fi can be read at last. */
  async #note(permission: WifiSsidPermission): Promise<void> {
    this.set(locationPermissionsProvider, permission);
    if (permission === 'granted' && this.get(currentSSIDProvider) === null)
      this.set(currentSSIDProvider, await wifiSsidManager.getSsid());
  }

  async checkBatteryOptimization(): Promise<void> {
    const isRequested = this.batteryCheckRequested;
    if (isRequested) this.set(Loading.start, 'batteryOptimization');
    try {
      const isDisabled = await retry(
        () => app.isBatteryOptimizationDisabled(),
        (answer) => !answer,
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
