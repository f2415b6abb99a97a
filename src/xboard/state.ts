/** What the module knows while it runs: the SDK, the endpoint in use, the session, an update on offer. */
import { atom } from 'jotai';
import { holder } from '../common/atoms.ts';
import type { AppUpdateModel } from '../panelkit/api/app-version.ts';
import type { XBoardSDK } from '../panelkit/sdk.ts';
import type { EndpointRaceController } from './endpoints/race.ts';

/** Aborting it ends the module's timers, listeners and downloads. In the app they last as long as the page. */
export const moduleLifetimeProvider = atom(() => new AbortController());

export const apiEndpointProvider = holder('');

/** Null until it is initialized. */
export const xboardSdkProvider = holder<XBoardSDK | null>(null);

/** Whether the panel can be called. It never goes back to false. */
export const bootstrapReadyProvider = holder(false);

export const injectedRaceControllerProvider = holder<EndpointRaceController | null>(null);

/** A build that is newer than this one. */
export const availableUpdateProvider = holder<AppUpdateModel | null>(null);

export type AuthState = 'unauthenticated' | 'authenticating' | 'authenticated';
export const authStateProvider = holder<AuthState>('unauthenticated');

/** The `ownerKey` of the signed-in account; null while signed out. */
export const ownerKeyProvider = holder<string | null>(null);

/** Grows with every sign-in and sign-out. Work that began under another revision drops its result. */
export const sessionRevisionProvider = holder(0);

/** Grows each time the panel ends a session, so that the shell can say so. */
export const authExpiryNoticeProvider = holder(0);
