/** Recent logs, requests and traffic. Each list keeps only its newest entries. */
import { atom } from 'jotai';
import { holder, type Holder } from '../common/atoms.ts';
import { FixedList } from '../common/fixed-list.ts';
import type { TrackerInfo } from '../models/connections.ts';
import type { Log } from '../models/log.ts';
import { Traffic } from '../models/traffic.ts';

/** The app's own log lines. */
export const logsProvider = holder(new FixedList<Log>(1000));
export const requestsProvider = holder(new FixedList<TrackerInfo>(1000));
/** One sample a second while the proxy runs. */
export const trafficsProvider = holder(new FixedList<Traffic>(30));
export const totalTrafficProvider = holder(Traffic());

const append = <T>(list: Holder<FixedList<T>>) =>
  atom(null, (_get, set, ...items: T[]) => set(list, (entries) => entries.with(...items)));

export const Logs = { add: append(logsProvider) };
export const Requests = { add: append(requestsProvider) };
export const Traffics = {
  add: append(trafficsProvider),
  clear: atom(null, (_get, set) => set(trafficsProvider, ({ maxLength }) => new FixedList(maxLength))),
};
