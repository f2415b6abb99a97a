import { onTestFinished, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { deferred } from '../src/common/timing.ts';
import { writeJson } from '../values/exact-json.ts';

const original = bridge.call.bind(bridge) as (...call: unknown[]) => Promise<unknown>;

/**
 * Holds back the next bridge call that matches, until `release`. The pattern is tested against the call's name and
 * arguments as JSON, without bytes. Never releasing the call simulates an app killed at that step.
 */
export function holdCall(pattern: RegExp) {
  const [reached, released] = [deferred(), deferred()];
  const spy = vi.spyOn(bridge, 'call');
  spy.mockImplementation(async (...call) => {
    const text = writeJson(call.filter((part: unknown) => !(part instanceof Uint8Array)));
    if (!pattern.test(text)) return original(...call);
    spy.mockRestore();
    reached.resolve();
    await released.promise;
    return original(...call);
  });
  onTestFinished(() => spy.mockRestore());
  return { reached: reached.promise, release: () => released.resolve() };
}
