/** Links from outside that open the app. */
import { bridge } from '../../bridge/client.ts';
import { commonPrint } from '../common/app-log.ts';
import { schemeAndHost } from '../common/http/address.ts';

/**
 * Calls the handler with the address of each configuration that a link offers, also of the link that opened the app.
 * Answers the function that ends it.
 */
export function listenForAppLinks(handler: (url: string) => void): () => void {
  commonPrint.log('initAppLinksListen');
  let isListening = true;
  const take = async () => {
    const link = await bridge.call('phone.takeLink');
    if (link === null) return;
    commonPrint.log(`onAppLink: ${schemeAndHost(link)}`);
    const url = offeredAddress(link);
    if (url !== null) handler(url);
  };
  const hear = () => {
    if (isListening) take().catch((error: unknown) => commonPrint.log(error, 'warning'));
  };
  const stop = bridge.on('phone.link', hear);
  // Not at once: a listener that ends right away must leave the link to the next one.
  queueMicrotask(hear);
  return () => {
    isListening = false;
    stop();
  };
}

function offeredAddress(link: string): string | null {
  const url = URL.canParse(link) ? new URL(link) : null;
  return url?.host === 'install-config' ? url.searchParams.get('url') : null;
}
