import { version } from '../../package.json';

export const packageInfo = { appName: 'Lumvane', version };

/** Whether this is a pre-release build. */
export const isPre = false;

const settings = import.meta.env as Record<string, string | undefined>;

/** URL of the latest release's web page; empty if the build sets none. */
export const releasePage = settings.VITE_RELEASE_PAGE ?? '';

/** URL that returns the latest release as JSON; empty if the build sets none. */
export const releaseFeed = settings.VITE_RELEASE_FEED ?? '';
