/** Removes what the preferences hold for accounts that are not signed in. */
import { bridge } from '../../../bridge/client.ts';
import { noticeMarksPrefix } from '../panel/notices.ts';
import { subscriptionCachePrefix } from '../panel/subscription-cache.ts';

/** The order that the account has left open. Its module is not on the first screen. */
export const openOrderPrefix = 'xb_open_order_v1_';

/** Each is followed by an owner key. */
const prefixes = [subscriptionCachePrefix, noticeMarksPrefix, openOrderPrefix];

/** Null keeps none. */
export async function removePreferencesExcept(owner: string | null): Promise<void> {
  const isStray = (key: string) =>
    prefixes.some((prefix) => key.startsWith(prefix) && key.slice(prefix.length) !== owner);
  const keys = Object.keys(await bridge.call('preferences.read')).filter(isStray);
  if (keys.length > 0) await bridge.call('preferences.write', new Map(keys.map((key) => [key, null])));
}
