/** The user's switch for crash reports: stored, applied, and what it shows meanwhile. */
import { atom } from 'jotai';
import { Action, action, holder } from '../../common/atoms.ts';
import { preferences } from '../../native/preferences.ts';
import { xboardConfig } from '../config.ts';
import { readEnabled, reportingKey, startupRead } from './early-start.ts';
import { isDsn, SentryBootstrap } from './reporter.ts';

export interface SentryReportingPreference {
  readonly enabled: boolean;
  /** Whether this brand has a crash-report address. */
  readonly configured: boolean;
  readonly saving: boolean;
  /**
   * The stored choice differs from the one this run started with. No further change is accepted
   * until the restart.
   */
  readonly restartRequired: boolean;
}

export type SentryReportingChangeResult =
  | 'success'
  | 'busy'
  | 'persistenceFailed'
  | 'restartRequired'
  | 'unavailable';

/**
 * Both texts mean that no value is known, and `setEnabled` then answers 'unavailable'.
 */
type PreferenceState = SentryReportingPreference | 'loading' | 'failed';

const stateProvider = holder<PreferenceState>('loading');

/** Loaded when it is first watched. */
export const sentryReportingPreferenceProvider = atom(
  (get) => get(stateProvider),
  (get) => get(sentryReportingPreferenceNotifierProvider).load(),
);
sentryReportingPreferenceProvider.onMount = (load) => void load();

class SentryReportingPreferenceNotifier extends Action {
  #loading: Promise<void> | null = null;

  load(): Promise<void> {
    // Kept even after a failed read, so watching again does not read again. Only `retry` does.
    return (this.#loading ??= this.#show(startupRead()));
  }

  /** After a failed read: reads again, and brings this run in line with what is stored. */
  async retry(): Promise<SentryReportingChangeResult> {
    if (this.get(stateProvider) !== 'failed') return 'unavailable';
    this.set(stateProvider, 'loading');
    // `startupRead` would return the same rejected promise again.
    await this.#show(readEnabled());
    const state = this.get(stateProvider);
    return typeof state === 'string' || !state.configured ? 'unavailable' : this.#apply(state);
  }

  async setEnabled(enabled: boolean): Promise<SentryReportingChangeResult> {
    const state = this.get(stateProvider);
    if (typeof state === 'string' || !state.configured) return 'unavailable';
    if (state.saving) return 'busy';
    if (state.restartRequired) return 'restartRequired';
    if (enabled === state.enabled) return 'success';
    // Set before the first await, so a second call made meanwhile gets 'busy'.
    this.set(stateProvider, { ...state, saving: true });
    try {
      await preferences.set(reportingKey, enabled);
    } catch {
      // Puts back the state from before the save, with `saving` false. Reporting itself has not
      // been touched yet.
      this.set(stateProvider, state);
      return 'persistenceFailed';
    }
    return this.#apply({ ...state, enabled });
  }

  async #show(read: Promise<boolean>): Promise<void> {
    const configured = isDsn(xboardConfig().sentryDsn);
    try {
      this.set(stateProvider, { enabled: await read, configured, saving: false, restartRequired: false });
    } catch {
      this.set(stateProvider, 'failed');
    }
  }

  /** Turning it off stops reports at once; turning it on takes effect at the next start. */
  async #apply(state: SentryReportingPreference): Promise<SentryReportingChangeResult> {
    // Comes before the await, so nothing more is sent while the start-up value is looked up.
    if (!state.enabled) SentryBootstrap.stop();
    // A failed start-up read counts as off, because that is how the run treated it. If a retry
    // then reads true, true !== false asks for a restart; if it reads false, nothing has to
    // change.
    const restartRequired = state.enabled !== (await startupRead().catch(() => false));
    // `state` was copied before `saving` became true, so this also ends the saving.
    this.set(stateProvider, { ...state, restartRequired });
    return restartRequired ? 'restartRequired' : 'success';
  }
}

export const sentryReportingPreferenceNotifierProvider = action(SentryReportingPreferenceNotifier);
