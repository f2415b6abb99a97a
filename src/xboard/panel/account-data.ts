/** Panel data held for the screens: subscription, pending order, invites, commission, share link, e-mail suffixes. */
import { atom } from 'jotai';
import type { Access } from '../../common/atoms.ts';
import { accountValue } from './account-value.ts';
import { success, type XbResult } from './results.ts';
import { xboardServiceProvider } from './xboard-service.ts';

const orEmpty = <T>(result: XbResult<readonly T[]>) => (result.ok ? result.value : []);

export const userProfileProvider = accountValue((get) => get(xboardServiceProvider).getSubscription(), {
  keep: true,
});

const loadEmailSuffixes = (get: Access['get']) => get(xboardServiceProvider).getEmailSuffixes();
const emailConfigProvider = accountValue(loadEmailSuffixes, { keep: true, signedOut: loadEmailSuffixes });

/** The domains that may register. Empty when all may, and while that is not known. */
export const emailSuffixesProvider = atom((get) => get(emailConfigProvider).value ?? []);

const withdrawConfigProvider = accountValue((get) => get(xboardServiceProvider).getWithdrawMethods());

/** Empty while they load and after a failure. */
export const withdrawMethodsProvider = atom((get) => get(withdrawConfigProvider).value ?? []);

export const commissionRecordsProvider = accountValue((get) =>
  get(xboardServiceProvider).getCommissionRecords(),
);

const loadShareLink = (get: Access['get']) => get(xboardServiceProvider).getShareLink();
export const shareLinkProvider = accountValue(loadShareLink, { signedOut: loadShareLink });

/** Creates an invite code for an account that has none. */
export const inviteInfoProvider = accountValue(async (get, isWanted) => {
  const service = get(xboardServiceProvider);
  const first = await service.getInviteInfo();
  if (!first.ok || first.value.inviteCode || !isWanted()) return first;
  if (!(await service.generateInviteCode()).ok) return first;
  const second = await service.getInviteInfo();
  return second.ok ? second : first;
});

/** Null when there is none, or when the orders cannot be loaded. */
export const pendingOrderProvider = accountValue(async (get) => {
  const orders = orEmpty(await get(xboardServiceProvider).getOrders());
  return success(orders.find(({ status }) => status === 'pending') ?? null);
});
