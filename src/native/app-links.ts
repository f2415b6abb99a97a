/** Deep links that open the app. */
import { bridge } from '../../bridge/client.ts';
import { commonPrint } from '../common/app-log.ts';
import { isUrl, schemeAndHost } from '../common/http/url.ts';

/**
 * Calls the handler with the configuration URL of each link, including the link that opened the app. Returns the
 * unsubscribe function.
 */
export function listenForAppLinks(handler: (url: string) => void): () => void {
  commonPrint.log('initAppLinksListen');
  let isListening = true;
  const take = async () => {
    const link = await bridge.call('phone.takeLink');
    if (link === null) return;
    commonPrint.log(`onAppLink: ${schemeAndHost(link)}`);
    const url = offeredUrl(link);
    if (url !== null) handler(url);
    // Several links may have queued up while there was no listener.
    checkForLink();
  };
  const checkForLink = () => {
    if (isListening) take().catch((error: unknown) => commonPrint.log(error, 'warning'));
  };
  const stop = bridge.on('phone.link', checkForLink);
  // Deferred: a listener that unsubscribes immediately must leave the link for the next one.
  queueMicrotask(checkForLink);
  return () => {
    isListening = false;
    stop();
  };
}

/** Normalized, because the user is asked about this URL: raw, it could hide its real host behind control characters. */
function offeredUrl(link: string): string | null {
  const url = URL.canParse(link) ? new URL(link) : null;
  const offered = (url?.host === 'install-config' && url.searchParams.get('url')?.trim()) || '';
  return isUrl(offered) ? new URL(offered).href : null;
}
