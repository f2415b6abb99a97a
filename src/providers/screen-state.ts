/** State that a screen shares with others. */
import { atom } from 'jotai';
import { atomFamily } from 'jotai-family';
import { holder } from '../common/atoms.ts';
import { AccessControlProps } from '../models/access-control.ts';

export type LoadingTag = 'access' | 'backup_restore' | 'batteryOptimization' | 'profiles' | 'proxies';
export type QueryTag = 'access' | 'proxies';

/** Minimum time a loading indicator stays visible, to avoid flicker. */
const minVisibleTime = 1000;

export const loadingProvider = atomFamily((_tag: LoadingTag) => holder<boolean>(false));
const startProvider = atomFamily((_tag: LoadingTag) => holder({ time: 0 }));

export const Loading = {
  start: atom(null, (_get, set, tag: LoadingTag) => {
    set(startProvider(tag), { time: Date.now() });
    set(loadingProvider(tag), true);
  }),
  /** Hides the indicator, unless it was started again in the meantime. */
  stop: atom(null, async (get, set, tag: LoadingTag) => {
    const start = get(startProvider(tag));
    const left = start.time + minVisibleTime - Date.now();
    if (left > 0) await new Promise((resolve) => setTimeout(resolve, left));
    if (start === get(startProvider(tag))) set(loadingProvider(tag), false);
  }),
};

/** Keyed by the updating key of a profile or provider. */
export const isUpdatingProvider = atomFamily((_key: string) => holder<boolean>(false, { keep: false }));

export const queryProvider = atomFamily((_tag: QueryTag) => holder('', { keep: false }));

/** The draft of the access control settings while they are edited. */
export const accessControlStateProvider = holder(AccessControlProps());
