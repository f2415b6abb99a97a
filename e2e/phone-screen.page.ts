/** The script that `phone-screen.test.ts` loads into the page. */
import { getDefaultStore } from 'jotai';
import { bridge } from '../bridge/client.ts';
import { showHostNotices } from '../bridge/phone-screen.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../src/l10n/localizations.ts';
import { app } from '../src/native/app.ts';
import { picker } from '../src/native/picker.ts';

const parts = { bridge, app, picker, showHostNotices };
export type Parts = typeof parts;

// Callbacks passed to `page.evaluate` cannot see the test's imports, so the parts become globals
// of the page, under the same names that the test file declares for them.
Object.assign(globalThis, parts);
getDefaultStore().set(appLocalizationsProvider, await loadAppLocalizations('en'));
