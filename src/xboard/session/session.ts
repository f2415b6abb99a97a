/** Signing in, registering, signing out and restoring a session. Each runs to its end, also when its form is closed. */
import { Action, action } from '../../common/atoms.ts';
import { serialQueue } from '../../common/queue.ts';
import type { XBoardSDK } from '../../panelkit/sdk.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { xbErrorMessage } from '../panel/error-texts.ts';
import { success, unexpectedFailure, type XbResult } from '../panel/results.ts';
import { xboardServiceProvider } from '../panel/xboard-service.ts';
import {
  authExpiryNoticeProvider,
  authStateProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
  sessionRevisionProvider,
  xboardSdkProvider,
} from '../state.ts';
import { diskFullText, isDiskFull } from '../subscription/disk-space.ts';
import { subscriptionServiceProvider } from '../subscription/sync.ts';
import { ownerKey } from '../util/encryption.ts';
import { removePreferencesExcept } from './account-preferences.ts';

export type SignInOutcome =
  | { readonly $kind: 'signedIn' }
  /** A newer attempt or a sign-out came first; there is nothing to show. */
  | { readonly $kind: 'superseded' }
  | { readonly $kind: 'failed'; readonly message: string };

const signedIn: SignInOutcome = { $kind: 'signedIn' };
const superseded: SignInOutcome = { $kind: 'superseded' };
const failed = (message: string): SignInOutcome => ({ $kind: 'failed', message });

type IsCurrent = () => boolean;

class AuthStateNotifier extends Action {
  /** Grows with every attempt and sign-out; only the newest attempt may change anything. */
  #attempt = 0;
  /** The SDK session of the signed-in account. */
  #sdkRevision: number | null = null;
  /** Serializes changes of the stored token with their clean-up, so that one account never cleans up the next. */
  readonly #enqueue = serialQueue();

  get #sdk(): XBoardSDK {
    const sdk = this.get(xboardSdkProvider);
    if (!sdk) throw new Error('The panel SDK is not initialized');
    return sdk;
  }

  /** Call it once, when the SDK is initialized: follows the SDK's session and signs in with the stored token. */
  restore(): Promise<void> {
    const sdk = this.#sdk;
    const unsubscribe = sdk.onSessionChange(({ previous, reason }) => {
      if (reason === 'signedIn' || previous.revision !== this.#sdkRevision) return;
      this.#signOutLocally();
      if (reason === 'expired') this.set(authExpiryNoticeProvider, (count) => count + 1);
      void this.#enqueue(() => this.#removeAccountData());
    });
    this.get(moduleLifetimeProvider).signal.addEventListener('abort', unsubscribe);
    return this.#enqueue(async () => {
      const { state, revision } = sdk.currentAuthSession;
      if (state === 'authenticated') await this.#establish(revision, () => true);
      // Finishes a sign-out that was killed halfway. The first screen need not wait for it.
      void this.#enqueue(() => this.#removeStrayPreferences());
    });
  }

  signIn(email: string, password: string): Promise<SignInOutcome> {
    return this.#runAttempt(async (isCurrent) => {
      const login = await this.get(xboardServiceProvider).login(email, password);
      return login.ok
        ? this.#adopt(login.value, isCurrent)
        : failed(xbErrorMessage(login.error, '登录失败，请重试'));
    });
  }

  /** Creates the account and signs in with it. */
  register(email: string, password: string, emailCode: string): Promise<SignInOutcome> {
    return this.#runAttempt(async (isCurrent) => {
      const service = this.get(xboardServiceProvider);
      const registration = await service.register(email, password, emailCode);
      if (!registration.ok) return failed(xbErrorMessage(registration.error, '注册失败，请重试'));
      if (!isCurrent()) return superseded;
      const login = await service.login(email, password);
      // When the registration returned no token, only a successful login proves that the account exists.
      if (!login.ok && !registration.value) return failed('注册失败，请重试');
      const isSignedIn = login.ok && (await this.#adopt(login.value, isCurrent)) === signedIn;
      return isSignedIn ? signedIn : failed('注册成功，请手动登录');
    });
  }

  /** Signs out at once, without a request. Fails when the token or the account's data could not be deleted. */
  signOut(): Promise<XbResult<void>> {
    this.#signOutLocally();
    return this.#enqueue(async () => {
      const steps = await Promise.all([this.#deleteToken(), this.#removeAccountData()]);
      return steps.every(Boolean)
        ? success(undefined)
        : unexpectedFailure('logout', '部分本地会话数据清理失败');
    });
  }

  async #runAttempt(work: (isCurrent: IsCurrent) => Promise<SignInOutcome>): Promise<SignInOutcome> {
    const attempt = ++this.#attempt;
    const isCurrent = () => attempt === this.#attempt;
    this.set(authStateProvider, 'authenticating');
    // A request that starts before a pending sign-out has ended would be cancelled by it.
    await this.#enqueue(() => {});
    if (!isCurrent()) return superseded;
    const outcome = await work(isCurrent).catch((error: unknown) => {
      SentryBootstrap.reportSwallowed(error, 'auth establish');
      return failed('登录信息保存失败或已过期，请重试');
    });
    if (!isCurrent()) return superseded;
    // After a failure the previous account, if there is one, is still signed in.
    this.set(authStateProvider, this.get(ownerKeyProvider) ? 'authenticated' : 'unauthenticated');
    return outcome;
  }

  /** Stores the token and replaces the previous account. If no session results, the token is deleted again. */
  #adopt(token: string, isCurrent: IsCurrent): Promise<SignInOutcome> {
    return this.#enqueue(async () => {
      if (!isCurrent()) return superseded;
      const sdk = this.#sdk;
      let problem = '登录信息保存失败，请重试';
      const session = await sdk
        .saveTokenForSession(token, sdk.currentAuthSession.revision)
        .catch((error: unknown) => {
          SentryBootstrap.reportSwallowed(error, 'auth token save');
          if (isDiskFull(error)) problem = diskFullText;
          return null;
        });
      if (!session) return failed(problem);
      if (this.get(ownerKeyProvider)) {
        this.#forgetAccount();
        await this.#removeAccountData();
      }
      if (await this.#establish(session.revision, isCurrent)) return signedIn;
      await this.#deleteToken();
      return failed('登录信息保存失败或已过期，请重试');
    });
  }

  /** Publishes the SDK's session as the signed-in account, unless it has ended or is no longer wanted. */
  async #establish(sdkRevision: number, isCurrent: IsCurrent): Promise<boolean> {
    const owner = await ownerKey(await this.#sdk.getToken());
    if (!isCurrent() || this.#sdk.currentAuthSession.revision !== sdkRevision) return false;
    this.#sdkRevision = sdkRevision;
    this.set(ownerKeyProvider, owner);
    this.set(sessionRevisionProvider, (revision) => revision + 1);
    this.set(authStateProvider, 'authenticated');
    return true;
  }

  #signOutLocally(): void {
    this.#attempt += 1;
    this.set(authStateProvider, 'unauthenticated');
    this.#forgetAccount();
  }

  #forgetAccount(): void {
    this.#sdkRevision = null;
    this.set(sessionRevisionProvider, (revision) => revision + 1);
    this.set(ownerKeyProvider, null);
  }

  #deleteToken(): Promise<boolean> {
    return succeeds('auth token delete', () =>
      this.#sdk.signOutSession(this.#sdk.currentAuthSession.revision),
    );
  }

  /** Returns whether everything was removed. One failure does not stop the other steps. */
  async #removeAccountData(): Promise<boolean> {
    const steps = await Promise.all([
      succeeds('auth cleanup profiles', () => this.get(subscriptionServiceProvider).cleanupSession()),
      this.#removeStrayPreferences(),
    ]);
    return steps.every(Boolean);
  }

  #removeStrayPreferences(): Promise<boolean> {
    return succeeds('auth cleanup credentials', () => removePreferencesExcept(this.get(ownerKeyProvider)));
  }
}

export const authStateNotifierProvider = action(AuthStateNotifier);

async function succeeds(where: string, step: () => Promise<unknown>): Promise<boolean> {
  try {
    await step();
    return true;
  } catch (error) {
    SentryBootstrap.reportSwallowed(error, where);
    return false;
  }
}
