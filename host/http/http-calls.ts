/** HTTP requests of the app, sent from here because a page may neither choose a proxy nor read other sites' answers. */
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
