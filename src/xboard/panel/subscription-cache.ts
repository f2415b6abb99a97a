/** A masked copy of each account's last subscription, kept in the preferences until sign-out. */
import { writeJson } from '../../../values/exact-json.ts';
import { isoText } from '../../../values/time.ts';
import { preferences } from '../../native/preferences.ts';
import type { XbDomainSubscription } from './models.ts';

export const subscriptionCachePrefix = 'xb_subscription_cache_v1_';
const keyOf = (owner: string) => subscriptionCachePrefix + owner;

/** The host applies writes in the order they were sent, so a removal after a `save` leaves no entry. */
export const SubscriptionCache = {
  save: (owner: string, subscription: XbDomainSubscription) =>
    preferences.set(keyOf(owner), writeJson(masked(subscription))),
};

function masked(subscription: XbDomainSubscription) {
  const { email, uuid, expiredAt, nextResetAt } = subscription;
  return {
    ...subscription,
    email: maskEmail(email),
    uuid: `${uuid.length < 8 ? '' : uuid.slice(0, 8)}***`,
    expiredAt: expiredAt && isoText(expiredAt),
    nextResetAt: nextResetAt && isoText(nextResetAt),
  };
}

function maskEmail(email: string): string {
  const [name = '', domain, ...more] = email.split('@');
  const isPlain = domain !== undefined && more.length === 0 && name.length >= 2;
  return `${isPlain ? name.slice(0, 2) : ''}***@${domain ?? '***'}`;
}
