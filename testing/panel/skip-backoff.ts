import { onTestFinished, vi } from 'vitest';
import { XBoardSDK } from '../../src/panelkit/sdk.ts';

/** Makes the SDK retry without its backoff in this test. Call it before the panel module starts. */
export function skipBackoff(): void {
  const initialize = Reflect.get(XBoardSDK.prototype, 'initialize');
  const spy = vi.spyOn(XBoardSDK.prototype, 'initialize');
  spy.mockImplementation(function (this: XBoardSDK, options) {
    return initialize.call(this, { ...options, wait: () => Promise.resolve() });
  });
  onTestFinished(() => spy.mockRestore());
}
