/**
 * Sends the app's HTTP requests, because a page can neither choose a proxy nor read cross-origin responses.
 */
import type { Handlers, Phone } from '../handlers.ts';
import { fetchResponse } from './fetch-response.ts';

export function httpCalls(phone: Phone): Pick<Handlers, 'http.fetch'> {
  return {
    async *'http.fetch'(request, signal) {
      const { head, body } = await fetchResponse(request, {
        home: phone.home,
        ownAddress: phone.address(),
        signal,
      });
      yield head;
      yield* body;
    },
  };
}
