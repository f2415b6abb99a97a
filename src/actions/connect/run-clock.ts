/** Updates run time and traffic every second while the proxy runs. */
import { toMilliseconds, type DateTime } from '../../../values/time.ts';
import { commonPrint } from '../../common/app-log.ts';
import { action, Action } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { service } from '../../core/service.ts';
import { Traffic } from '../../models/traffic.ts';
import { totalTrafficProvider, Traffics } from '../../providers/activity.ts';
import { runTimeProvider } from '../../providers/running.ts';
import { appSettingProvider } from '../../providers/settings.ts';

class RunClock extends Action {
  #timer: ReturnType<typeof setInterval> | undefined;
  #isFetching = false;

  get isRunning(): boolean {
    return this.#timer !== undefined;
  }

  /** Does nothing if already running, so that a pause or a core restart does not reset the time. */
  start(since: DateTime): void {
    if (this.isRunning) return;
    const tick = () => {
      // Hidden pages throttle timers, so compute the time instead of counting ticks.
      this.set(runTimeProvider, Math.max(0, Date.now() - toMilliseconds(since)));
      // Skip the request while the previous one is still in flight.
      if (service.isConnected && !this.#isFetching) void this.#readTraffic();
    };
    this.#timer = setInterval(tick, 1000);
    tick();
  }

  /** Shows the proxy as stopped. */
  reset(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
    this.set(runTimeProvider, null);
    this.set(Traffics.clear);
    this.set(totalTrafficProvider, Traffic());
  }

  async #readTraffic(): Promise<void> {
    const timer = this.#timer;
    const onlyProxy = this.get(appSettingProvider).onlyStatisticsProxy;
    this.#isFetching = true;
    try {
      const [traffic, total] = await Promise.all([
        coreController.getTraffic(onlyProxy),
        coreController.getTotalTraffic(onlyProxy),
      ]);
      if (timer !== this.#timer) return;
      this.set(Traffics.add, traffic);
      this.set(totalTrafficProvider, total);
    } catch (error) {
      commonPrint.log(`Reading the traffic failed: ${String(error)}`, 'warning');
    } finally {
      this.#isFetching = false;
    }
  }
}

export const runClockProvider = action(RunClock);
