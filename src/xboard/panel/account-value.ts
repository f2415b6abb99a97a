/** A value that is loaded from the panel for one account: forgotten with that account, loaded again after a failure. */
import { atom, type WritableAtom } from 'jotai';
import { Action, action, type Access, type Loaded } from '../../common/atoms.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import {
  bootstrapReadyProvider,
  injectedRaceControllerProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
} from '../state.ts';
import { day, minute } from '../util/interval.ts';
import { failure, unexpectedFailure, type XbDomainError, type XbResult } from './results.ts';

/** The same account's previous value stays while the next is pending or was rejected. */
type AccountValue<T> = Loaded<T> & { reason?: XbDomainError };

/** Loads while it is watched. `set` loads it again and returns the result; it never rejects. */
type AccountAtom<T> = WritableAtom<AccountValue<T>, [], Promise<XbResult<T>>>;

/** `isWanted` turns false when a newer load has started or the value was dropped. */
type Load<T> = (get: Access['get'], isWanted: () => boolean) => Promise<XbResult<T>>;

interface Options<T> {
  /** Keeps the value while nobody watches. */
  keep?: boolean;
  /** Whether a failed load is repeated by itself. After one that failed during an outage, all are. */
  retry?: boolean;
  /** Runs in place of the load while nobody is signed in. */
  signedOut?: Load<T>;
}

const signInFirst = async () => failure({ $kind: 'XbUnauthorized', message: '请先登录' });
const maxRetries = 10;

/** In milliseconds. An overloaded panel may say how long to wait, which may be more than a timer can count. */
function retryDelay(retries: number, error: XbDomainError): number {
  if (error.$kind !== 'XbRateLimit') return 200 * 2 ** retries;
  const { retryAfterMinutes } = error;
  return retryAfterMinutes
    ? Math.min(retryAfterMinutes * minute, day)
    : Math.min(5000 * 2 ** retries, minute);
}

const accessProvider = action(Action);

export function accountValue<T>(load: Load<T>, options: Options<T> = {}): AccountAtom<T> {
  const { keep = false, retry = true, signedOut = signInFirst } = options;
  // Each account gets a loader of its own, so a late response can only reach a state that nobody reads.
  const loader = atom((get) => {
    const isSignedIn = get(ownerKeyProvider) !== null;
    if (!get(bootstrapReadyProvider)) return null;
    return new Loader(get(accessProvider), isSignedIn ? load : signedOut, {
      keep,
      retry: retry && isSignedIn,
    });
  });
  return atom(
    (get): AccountValue<T> => {
      const current = get(loader);
      return current ? get(current.state) : pending;
    },
    (get) => get(loader)?.reload() ?? Promise.resolve(unexpectedFailure('reload')),
  );
}

const pending = { status: 'pending' } as const;

class Loader<T> {
  readonly state = atom<AccountValue<T>>(pending);
  /** The newest load; null before the first one and after the value was dropped. */
  #current: object | null = null;
  #isWatched = false;

  constructor(
    private readonly access: Access,
    private readonly load: Load<T>,
    private readonly options: { keep: boolean; retry: boolean },
  ) {
    this.state.onMount = () => {
      this.#isWatched = true;
      if (!this.#current || access.get(this.state).status === 'rejected') void this.#run(0);
      return () => this.#unwatch();
    };
  }

  reload(): Promise<XbResult<T>> {
    this.access.set(this.state, ({ value }) => ({ status: 'pending', value }));
    return this.#run(0);
  }

  async #run(retries: number): Promise<XbResult<T>> {
    const { get, set } = this.access;
    const request = (this.#current = {});
    const isWanted = () => this.#current === request && !get(moduleLifetimeProvider).signal.aborted;
    const result = await this.load(get, isWanted).catch((error: unknown) => {
      SentryBootstrap.reportSwallowed(error, 'account value');
      return unexpectedFailure('load');
    });
    if (!isWanted()) return result;
    if (result.ok) set(this.state, { status: 'fulfilled', value: result.value });
    else set(this.state, ({ value }) => ({ status: 'rejected', value, reason: result.error }));
    this.#dropIfUnwatched();
    const race = get(injectedRaceControllerProvider);
    const repeat = async () => {
      await race?.outageEnd();
      if (this.#isWatched && isWanted()) await this.#run(retries + 1);
    };
    if (!result.ok && (this.options.retry || race?.isOutage) && retries < maxRetries)
      setTimeout(() => void repeat(), retryDelay(retries, result.error));
    return result;
  }

  #unwatch(): void {
    this.#isWatched = false;
    // A screen that only changes its place watches again at once.
    setTimeout(() => this.#dropIfUnwatched());
  }

  #dropIfUnwatched(): void {
    if (this.#isWatched || this.options.keep) return;
    this.#current = null;
    this.access.set(this.state, pending);
  }
}
