/** Each second while the proxy runs: run time and traffic. */
import { toMilliseconds, type DateTime } from '../../../values/time.ts';
import { commonPrint } from '../../common/app-log.ts';
import type { Access } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { totalTrafficProvider, Traffics } from '../../providers/activity.ts';
import { runTimeProvider } from '../../providers/running.ts';
import { appSettingProvider } from '../../providers/settings.ts';

/** Answers the function that stops it. */
export function startClock(access: Access, since: DateTime): () => void {
  let isRunning = true;
  let isAsking = false;
  const tick = async () => {
    access.set(runTimeProvider, Math.max(0, Date.now() - toMilliseconds(since)));
    // A core that is slow to answer is not asked twice.
    if (isAsking) return;
    isAsking = true;
    try {
      await readTraffic(access, () => isRunning);
    } catch (error) {
      commonPrint.log(`No traffic figures: ${String(error)}`, 'warning');
    } finally {
      isAsking = false;
    }
  };
  void tick();
  const timer = setInterval(() => void tick(), 1000);
  return () => {
    isRunning = false;
    clearInterval(timer);
  };
}

async function readTraffic({ get, set }: Access, isWanted: () => boolean): Promise<void> {
  const onlyProxy = get(appSettingProvider).onlyStatisticsProxy;
  const [traffic, total] = await Promise.all([
    coreController.getTraffic(onlyProxy),
    coreController.getTotalTraffic(onlyProxy),
  ]);
  if (!isWanted()) return;
  set(Traffics.add, traffic);
  set(totalTrafficProvider, total);
}
