/**
 * What the app knows about the status of orders. The panel's lists are loaded only now and then, and may lag behind. Show
 * each order with its newest known status, so that a paid one is never offered for payment again.
 */
import { atom } from 'jotai';
import type { OrderSummary, XbOrderStatus } from '../../panel/models.ts';
import { newerStatus } from './order-status.ts';

/** By trade number. */
const knownStatusesProvider = atom<ReadonlyMap<string, XbOrderStatus>>(new Map());

/** A function that returns an order with its newest status. `set` learns a status, and returns the newest one. */
export const newestStatusProvider = atom(
  (get) => {
    const known = get(knownStatusesProvider);
    return (order: OrderSummary): OrderSummary => ({
      ...order,
      status: newerStatus(known.get(order.tradeNo), order.status),
    });
  },
  (get, set, tradeNo: string, learned: XbOrderStatus): XbOrderStatus => {
    const known = get(knownStatusesProvider);
    const status = newerStatus(known.get(tradeNo), learned);
    set(knownStatusesProvider, new Map(known).set(tradeNo, status));
    return status;
  },
);
