/** Starts crash reports before anything else, if the user has not turned them off. */
import { perHost } from '../../../bridge/client.ts';
import { commonPrint } from '../../common/app-log.ts';
import { preferences } from '../../native/preferences.ts';
import { buildInfo, xboardConfig } from '../config.ts';
import { isDsn, SentryBootstrap } from './reporter.ts';

/** The user's stored choice. */
export const reportingKey = 'xb_sentry_reporting_enabled_v1';

export const readEnabled = async () => (await preferences.get(reportingKey)) !== false;

/** The read that decided whether this run reports. The switch shows the same value, or the same failure. */
const startup = perHost((): { read?: Promise<boolean> } => ({}));
export const startupRead = () => (startup().read ??= readEnabled());

/** Reporting is on unless the user turned it off, or the preference cannot be read. */
export function startCrashReports(): void {
  const { flavorId, sentryDsn } = xboardConfig();
  SentryBootstrap.setTag('flavor.id', flavorId);
  SentryBootstrap.setTag('bootstrap.stage', 'early_startup');
  const isEnabled = (startup().read = readEnabled()).catch(() => {
    commonPrint.log('[XboardModule] reporting preference unavailable; reporting disabled', 'warning');
    return false;
  });
  const release = `${flavorId}@${buildInfo.version}+${buildInfo.versionCode}`;
  if (isDsn(sentryDsn)) SentryBootstrap.start(sentryDsn, release, isEnabled);
  else if (sentryDsn) commonPrint.log('[XboardModule] Sentry early startup failed: invalid DSN', 'warning');
}
