/** Opens the native support chat and tells the staff who is asking. */
import { bridge } from '../../bridge/client.ts';
import { chatChannel } from '../../bridge/contract.ts';
import { commonPrint } from '../common/app-log.ts';
import { action, Action } from '../common/atoms.ts';
import { serialQueue } from '../common/queue.ts';
import { deferred, withTimeout } from '../common/timing.ts';
import { versionTexts, xboardConfig } from './config.ts';
import type { XbDomainSubscription } from './panel/models.ts';
import { moduleLifetimeProvider } from './state.ts';
import { formatXbDate } from './util/format.ts';

/**
 * Apart from the first two, each value names the step of an open that threw. 'cancelled' takes
 * precedence over those once the open is no longer wanted.
 */
export type CrispChatFailure =
  | 'notConfigured'
  | 'cancelled'
  | 'resetFailed'
  | 'startupFailed'
  | 'sessionNotReady'
  | 'sessionDataFailed';

/**
 * In milliseconds: the whole wait for a session, one query to the client, and the pause between
 * two queries. The end is checked only between rounds, so a round begun just before 15 seconds can
 * add up to about 2.5 more.
 */
const sessionTimeout = 15_000;
const queryTimeout = 2000;
const pollInterval = 500;

const invoke = (method: string, argument?: unknown) => bridge.invoke(chatChannel, method, argument);
const log = (message: string) => commonPrint.log(`[CrispSupport] ${message}`);

class CrispSupportService extends Action {
  /**
   * Opens and resets share this queue, so that the client's calls for one are not mixed with those
   * for the other.
   */
  readonly #queue = serialQueue();
  /** Aborted and replaced by every reset. */
  #session = new AbortController();
  /**
   * Emptied by a reset too, so that an open for the next account does not join one that was begun
   * for the previous account.
   */
  #pendingOpen: Promise<CrispChatFailure | null> | null = null;
  /** The last reset failed, so the chat may still show the previous account's conversation. */
  #resetPending = false;

  /** Resolves to null on success, and never rejects. A second call joins the one in flight. */
  open(subscription: XbDomainSubscription | null, isWanted: () => boolean): Promise<CrispChatFailure | null> {
    if (!xboardConfig().crispWebsiteId) return Promise.resolve('notConfigured');
    if (this.#pendingOpen) return this.#pendingOpen;
    // Taken at the time of the call, not when the queue gets to it: a reset in between replaces
    // `#session`, and this open must stay tied to the aborted one.
    const signal = AbortSignal.any([this.#session.signal, this.get(moduleLifetimeProvider).signal]);
    const opening = this.#queue(() =>
      this.#open(subscription, signal, () => !signal.aborted && isWanted()),
    ).finally(() => {
      // After a reset, a newer open may already be stored here, and the end of the old one must
      // not clear it.
      if (this.#pendingOpen === opening) this.#pendingOpen = null;
    });
    return (this.#pendingOpen = opening);
  }

  /** For every sign-in and sign-out: cancels an open in flight and ends the chat session. Never rejects. */
  async resetSession(): Promise<void> {
    if (!xboardConfig().crispWebsiteId) return;
    // All three steps come before the queue. The abort ends the open that this reset would
    // otherwise wait for, and an `open` called right afterwards gets the new signal and its own
    // place behind the reset.
    this.#session.abort();
    this.#session = new AbortController();
    this.#pendingOpen = null;
    await this.#queue(() => this.#reset()).catch(() => log('reset_failed'));
  }

  async #reset(): Promise<void> {
    // Set before the call, so that a rejection leaves it true and the next open starts with
    // another reset.
    this.#resetPending = true;
    await invoke('resetCrispChatSession');
    this.#resetPending = false;
  }

  async #open(subscription: XbDomainSubscription | null, signal: AbortSignal, isWanted: () => boolean) {
    // The order matters: a pending reset must come before the chat is shown, and the facts can be
    // set only once there is a session. Without a pending reset the first step does nothing.
    const steps: [CrispChatFailure, () => unknown][] = [
      ['resetFailed', () => this.#resetPending && this.#reset()],
      ['startupFailed', () => invoke('openCrispChat', configuration(subscription?.email.trim()))],
      ['sessionNotReady', () => waitForSession(signal, isWanted)],
      ...Object.entries(sessionFacts(subscription)).map(([key, value]): (typeof steps)[number] => [
        'sessionDataFailed',
        () => invoke('setSessionString', { key, value }),
      ]),
    ];
    for (const [failure, step] of steps) {
      if (!isWanted()) break;
      try {
        await step();
      } catch (error) {
        log(`open_or_session_data_failed type=${error instanceof Error ? error.name : typeof error}`);
        // When the open is no longer wanted, the error is not reported: the next check ends the
        // loop and the result is 'cancelled'.
        if (isWanted()) return failure;
      }
    }
    return isWanted() ? null : 'cancelled';
  }
}

/** Polls for the session; the client's event only shortens the wait. Throws when there is none in time. */
async function waitForSession(signal: AbortSignal, isWanted: () => boolean): Promise<void> {
  // Each round gets a new promise, and `wake` resolves whichever is current. An event that arrives
  // during the query is therefore not lost: the pause after it ends at once.
  let woken = deferred();
  const wake = () => woken.resolve();
  const stopListening = onSessionLoaded(wake);
  signal.addEventListener('abort', wake);
  try {
    for (const end = Date.now() + sessionTimeout; isWanted() && Date.now() < end; woken = deferred()) {
      if (await withTimeout(sessionId(), () => null, queryTimeout)) return;
      await withTimeout(woken.promise, () => {}, pollInterval);
    }
    log('session_not_ready_or_cancelled');
    // Reached after a cancellation as well; `#open` then turns the error into 'cancelled'.
    throw new Error('The chat has no session');
  } finally {
    signal.removeEventListener('abort', wake);
    stopListening();
  }
}

/**
 * Only NO_SESSION means "ask again". Any other error ends the wait at once, without using up the
 * 15 seconds.
 */
const sessionId = () =>
  invoke('getSessionIdentifier').catch((error: unknown) => {
    if (error instanceof Error && error.message === 'NO_SESSION') return null;
    throw error;
  });

/** Returns the unsubscribe function. */
function onSessionLoaded(listener: () => void): () => void {
  const unsubscribe = bridge.on('channel.event', ({ channel, method, argument }) => {
    const type = (argument as { type?: unknown } | null)?.type;
    if (channel === chatChannel && method === 'onCrispEvent' && type === 'sessionLoaded') listener();
  });
  // A failure here is harmless to the result, since polling finds the session without the event.
  invoke('registerCrispEventListener').catch(() => {});
  return () => {
    unsubscribe();
    invoke('unregisterCrispEventListener').catch(() => {});
  };
}

function configuration(email = '') {
  // A locale such as 'de-AT' gives 'AT'; a bare 'de' has no region and gives null.
  const geoLocation = { city: null, country: new Intl.Locale(deviceLocale()).region ?? null };
  const company = { name: null, url: null, companyDescription: null, employment: null, geoLocation };
  return {
    websiteId: xboardConfig().crispWebsiteId,
    tokenId: null,
    sessionSegment: 'Android',
    enableNotifications: false,
    user: email
      ? { email, signature: null, nickName: email.split('@')[0], phone: null, avatar: null, company }
      : null,
    modalPresentationStyle: null,
  };
}

const deviceLocale = () => new Intl.DateTimeFormat().resolvedOptions().locale;

function sessionFacts(subscription: XbDomainSubscription | null): Record<string, string> {
  const Source = `Android(${versionTexts.app})`;
  if (!subscription) return { Source };
  const { email, planName, expiredAt, totalBytes, usedBytes } = subscription;
  // Kept between 0 and the total, even if more than the total or a negative amount was used. With
  // 10 GiB in total and 2.5 GiB used, the text is '7.50 GB'.
  const remaining = Math.max(0, Math.min(totalBytes, totalBytes - usedBytes));
  return {
    Source,
    Email: email,
    Plan: planName ?? '未订阅套餐',
    Expires: expiredAt ? formatXbDate(expiredAt) : '无限期',
    Traffic: `${(remaining / 2 ** 30).toFixed(2)} GB`,
  };
}

export const supportChatProvider = action(CrispSupportService);
