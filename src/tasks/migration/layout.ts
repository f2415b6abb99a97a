/** Until version 1 the settings document held the profiles, rules and scripts as well, under keys of its own. */
export const isOldLayout = (
  settings: Readonly<Record<string, unknown>>,
  version = settings.version,
): boolean => Number(version ?? 0) === 0 && !('appSettingProps' in settings);
