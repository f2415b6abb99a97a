/**
 * Sends the app's HTTP requests, because a page can neither choose a proxy nor read cross-origin responses.
 */
import type { Handlers, Phone } from '../handlers.ts';
import { fetchAnswer } from './fetch-answer.ts';

export function httpCalls(phone: Phone): Pick<Handlers, 'http.fetch'> {
  return {
    async *'http.fetch'(request, signal) {
      const { head, body } = await fetchAnswer(request, {
        home: phone.home,
        ownAddress: phone.address(),
        signal,
      });
      yield head;
      yield* body;
    },
  };
}
