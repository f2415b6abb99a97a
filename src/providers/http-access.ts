/** The current HTTP client: through the running proxy or direct, with the configured user agent. */
import { atom } from 'jotai';
import { commonPrint } from '../common/app-log.ts';
import { derived } from '../common/atoms.ts';
import { packageInfo } from '../common/build-info.ts';
import { firstNonBlank } from '../common/collections.ts';
import { schemeAndHost } from '../common/http/url.ts';
import { Http, HttpFailure } from '../common/http/http.ts';
import { ProxyFailures } from '../common/http/proxy-failures.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { checkIpNumProvider } from './running.ts';
import { patchBraskConfigProvider } from './settings.ts';
import { listeningPortProvider } from './setup-input.ts';

/** Many providers return a configuration in the core's format only if the user agent names the core. */
export const userAgentText = `Lumvane/v${packageInfo.version} brask Platform/android`;

const proxyProvider = derived((get) => {
  const port = get(listeningPortProvider);
  return port === null ? null : `http://127.0.0.1:${port}`;
});
const userAgentProvider = derived((get) =>
  firstNonBlank(get(patchBraskConfigProvider).globalUa, userAgentText),
);

/** Forgets all that it knows when another line, profile, mode or network may have changed the way out. */
const proxyFailuresProvider = atom((get) => {
  get(checkIpNumProvider);
  return new ProxyFailures();
});

export const httpProvider = derived((get) => {
  const proxy = get(proxyProvider);
  return new Http({
    proxy,
    proxyFailures: get(proxyFailuresProvider),
    headers: [['User-Agent', get(userAgentProvider)]],
    onSend: (url, isProxied) => commonPrint.log(`find ${schemeAndHost(url)} proxy: ${isProxied}`),
  });
});

/**
 * For requests to the provider only: its panel, its subscription endpoints and the URLs of profiles. They also get through
 * when the selected line has stopped forwarding, as it does when the plan expires.
 */
export const providerHttpProvider = derived((get) => {
  // The number grows whenever another line, profile, mode or network may have changed the way out.
  const pool = String(get(checkIpNumProvider));
  return new Http({ ...get(httpProvider).options, isDirectFallback: true, pool });
});

/** Logs why a download failed, and returns the error to show the user. */
export function downloadFailure(error: unknown): Error {
  commonPrint.log(`download error ${String(error)}`, 'warning');
  const texts = currentAppLocalizations();
  if (!(error instanceof HttpFailure)) return new Error(texts.unknownNetworkError, { cause: error });
  if (error.kind === 'failed') return new Error(texts.unknownNetworkError, { cause: error });
  if (error.kind === 'bad-status') return new Error(texts.networkException, { cause: error });
  return error;
}
