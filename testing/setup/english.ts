import { getDefaultStore } from 'jotai';
import { beforeEach } from 'vitest';
import { appLocalizationsProvider, loadAppLocalizations } from '../../src/l10n/localizations.ts';

/** All tests use the English locale. */
beforeEach(async () => getDefaultStore().set(appLocalizationsProvider, await loadAppLocalizations('en')));
