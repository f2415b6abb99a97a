import { version } from '../../package.json';

export const packageInfo = { appName: 'Lumvane', version };

/** Marks builds that come before a release. */
export const isPre = false;

const settings = import.meta.env as Record<string, string | undefined>;

/** Web page of the latest release; empty when the build names none. */
export const releasePage = settings.VITE_RELEASE_PAGE ?? '';

/** Answers the latest release as JSON; empty when the build names none. */
export const releaseFeed = settings.VITE_RELEASE_FEED ?? '';
