import { onTestFinished, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { HttpTimeouts } from '../bridge/contract.ts';

/** Shortens the idle timeout of the URLs that end so, and a held response times out quickly. */
export const shortenTimeout = (url: string) =>
  changeTimeouts((timeouts, requested) => (requested.endsWith(url) ? { ...timeouts, idle: 200 } : timeouts));

/** For a test that holds a response, or needs a large one, on a busy machine. */
export const disableTimeouts = () => changeTimeouts(() => HttpTimeouts());

function changeTimeouts(change: (timeouts: HttpTimeouts, url: string) => HttpTimeouts): void {
  const fetch = bridge.fetch.bind(bridge);
  const spy = vi.spyOn(bridge, 'fetch').mockImplementation((request, signal) => {
    const timeouts = change(request.timeouts, request.url);
    return fetch({ ...request, timeouts }, signal);
  });
  onTestFinished(() => spy.mockRestore());
}
