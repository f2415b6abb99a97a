/** Each second while the proxy runs: run time and traffic. */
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
  #isAsking = false;

  get isRunning(): boolean {
    return this.#timer !== undefined;
  }

  /** A clock that runs goes on, so that a pause or a restart of the core does not set the time back. */
  start(since: DateTime): void {
    if (this.isRunning) return;
    const tick = () => {
      // Hidden pages tick seldom, so the ticks cannot be counted.
      this.set(runTimeProvider, Math.max(0, Date.now() - toMilliseconds(since)));
      // A core that is slow to answer is not asked twice.
      if (service.isConnected && !this.#isAsking) void this.#readTraffic();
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
    this.#isAsking = true;
    try {
      const [traffic, total] = await Promise.all([
        coreController.getTraffic(onlyProxy),
        coreController.getTotalTraffic(onlyProxy),
      ]);
      if (timer !== this.#timer) return;
      this.set(Traffics.add, traffic);
      this.set(totalTrafficProvider, total);
    } catch (error) {
      commonPrint.log(`No traffic figures: ${String(error)}`, 'warning');
    } finally {
      this.#isAsking = false;
    }
  }
}

export const runClockProvider = action(RunClock);
