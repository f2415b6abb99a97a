/** HTTP requests of the app, sent from here because a page may neither choose a proxy nor read other sites' answers. */
import { BridgeError } from '../bridge/contract.ts';
import type { Handlers } from './handlers.ts';

export function httpCalls(): Pick<Handlers, 'http.fetch'> {
  return {
    // oxlint-disable-next-line require-yield
    async *'http.fetch'() {
      throw new BridgeError('not-implemented', 'HTTP comes next');
    },
  };
}
