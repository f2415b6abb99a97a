/** The HTTP access as things stand: through the running proxy or direct, with the user agent of the settings. */
import { derived } from '../common/atoms.ts';
import { packageInfo } from '../common/build-info.ts';
import { firstNonBlank } from '../common/collections.ts';
import { Http, HttpFailure } from '../common/http/http.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { isStartProvider, suspendProvider } from './running.ts';
import { patchBraskConfigProvider } from './settings.ts';

/** Many providers send a configuration for the core only to programs that name its family. */
export const userAgentText = `Lumvane/v${packageInfo.version} brask Platform/android`;

const proxyProvider = derived((get) => {
  const isProxied = get(isStartProvider) && !get(suspendProvider);
  return isProxied ? `http://127.0.0.1:${get(patchBraskConfigProvider).mixedPort}` : null;
});
const userAgentProvider = derived((get) =>
  firstNonBlank(get(patchBraskConfigProvider).globalUa, userAgentText),
);

export const httpProvider = derived(
  (get) => new Http({ proxy: get(proxyProvider), headers: [['User-Agent', get(userAgentProvider)]] }),
);

/** What the user reads when a download failed. */
export function downloadFailure(error: unknown): Error {
  const texts = currentAppLocalizations();
  if (!(error instanceof HttpFailure)) return new Error(texts.unknownNetworkError, { cause: error });
  if (error.kind === 'failed') return new Error(texts.unknownNetworkError, { cause: error });
  if (error.kind === 'bad-status') return new Error(texts.networkException, { cause: error });
  return error;
}
