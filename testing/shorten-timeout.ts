import { onTestFinished, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';

/** Shortens the idle timeout of one path, so that a held response times out quickly. */
export function shortenTimeout(path: string): void {
  const fetch = bridge.fetch.bind(bridge);
  const spy = vi.spyOn(bridge, 'fetch').mockImplementation((request, signal) => {
    const timeouts = { ...request.timeouts, ...(request.url.endsWith(path) && { idle: 200 }) };
    return fetch({ ...request, timeouts }, signal);
  });
  onTestFinished(() => spy.mockRestore());
}
