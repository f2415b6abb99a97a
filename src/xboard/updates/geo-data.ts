/** Refreshes the geo databases once a week, a little after the VPN has started. */
import { commonPrint } from '../../common/app-log.ts';
import { action, Action } from '../../common/atoms.ts';
import { debouncer } from '../../common/timing.ts';
import { coreController } from '../../core/core-controller.ts';
import { geoItems, type GeoItem } from '../../models/geo-data.ts';
import { preferences } from '../../native/preferences.ts';
import { isStartProvider } from '../../providers/running.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { day, isDue, minute } from '../util/interval.ts';

const lastUpdateKey = 'xb_geo_last_update_at_ms';
const startDelay = 45_000;
/**
 * Counted from #lastAttempt, which lives only in memory: after an incomplete run the weekly time
 * stays due, and this gap alone holds back the next try.
 */
const attemptInterval = 30 * minute;

const log = (message: string) => commonPrint.log(`[XbGeoUpdate] ${message}`);

class XbGeoUpdateService extends Action {
  readonly #scheduled = debouncer(startDelay);
  readonly #lifetime = this.get(moduleLifetimeProvider).signal;
  #isRefreshing = false;
  #lastAttempt: number | null = null;

  scheduleAfterVpnStart(): void {
    this.#lifetime.addEventListener('abort', this.#scheduled.cancel);
    // The running state is read when the delay ends, so a VPN stopped within the 45 seconds
    // triggers no refresh.
    this.#scheduled.call(() => this.get(isStartProvider) && this.refresh());
  }

  cancelScheduled(): void {
    this.#scheduled.cancel();
  }

  /** Does nothing unless a refresh is due. Never rejects. */
  async refresh(): Promise<void> {
    if (this.#isRefreshing || !isDue(this.#lastAttempt, attemptInterval)) return;
    // Set before the first await, so that a second call cannot slip in while the stored time is
    // being read.
    this.#isRefreshing = true;
    try {
      const lastUpdate = await preferences.get(lastUpdateKey);
      // A stored value that is not a number counts as never updated, which makes the refresh due.
      if (isDue(typeof lastUpdate === 'number' ? lastUpdate : null, 7 * day)) await this.#updateAll();
    } catch (error) {
      log(`The time of the last update is not accessible: ${String(error)}`);
    } finally {
      this.#isRefreshing = false;
    }
  }

  async #updateAll(): Promise<void> {
    // Taken before the updates, so a failed run counts as an attempt too.
    this.#lastAttempt = Date.now();
    let isComplete = true;
    // One failure does not stop the remaining items, but once the lifetime is aborted no further
    // update begins.
    for (const item of geoItems) if (this.#lifetime.aborted || !(await update(item))) isComplete = false;
    // Without a stored time, a later refresh repeats all items, including those that succeeded.
    if (!isComplete) return;
    await preferences.set(lastUpdateKey, Date.now());
    log('4 个 geo 库已更新');
  }
}

/** Returns whether the core has confirmed the update. */
async function update({ label, fileName }: GeoItem): Promise<boolean> {
  try {
    const problem = await coreController.updateGeoData(label, fileName);
    if (problem) log(`${label} 更新失败: ${problem}`);
    return !problem;
  } catch (error) {
    log(`${label} 更新异常: ${String(error)}`);
    return false;
  }
}

export const geoUpdateServiceProvider = action(XbGeoUpdateService);
