/**
 * Sends the app's HTTP requests, because a page can neither choose a proxy nor read cross-origin responses.
 */
import type { Device, Handlers } from '../handlers.ts';
import { fetchResponse } from './fetch-response.ts';

export function httpCalls(device: Device): Pick<Handlers, 'http.fetch'> {
  return {
    async *'http.fetch'(request, signal) {
      const { head, body } = await fetchResponse(request, {
        home: device.home,
        ownAddress: device.address(),
        signal,
      });
      yield head;
      yield* body;
    },
  };
}
