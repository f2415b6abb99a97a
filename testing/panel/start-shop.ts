/** `startComponentPanel` with shortcuts for the tests of the purchase and payment pages. */
import { expect } from 'vitest';
import { page, type Locator } from 'vitest/browser';
import { isSyncingProvider } from '../../src/xboard/subscription/sync.ts';
import { startComponentPanel } from './component-panel.ts';
import type { Failure } from './start-panel.ts';

/** Paths are relative to `/api/v1/user/`. */
export async function startShop(email: string) {
  const { store, onPanel } = await startComponentPanel({ email });
  await expect.poll(() => store.get(isSyncingProvider)).toBe(false);
  const full = (path: string) => `/api/v1/user/${path}`;
  return {
    store,
    onPanel,
    fail: (path: string, how: Failure) =>
      onPanel((panel, it) => panel.fail(it.path, it.how), { path: full(path), how }),
    respond: (path: string, status: number, content: unknown) =>
      onPanel((panel, it) => panel.respond(it.path, it.status, it.content), {
        path: full(path),
        status,
        content,
      }),
    /** Ends all failures and sends the responses that were held back. */
    recover: () => onPanel((panel) => (panel.recover(), panel.release())),
    arrival: (path: string, count = 1) =>
      onPanel((panel, it) => panel.arrival(it.path, it.count), { path: full(path), count }),
    /** The bodies of the requests so far. */
    sent: (path: string) => onPanel((panel, it) => panel.received(it).map(({ body }) => body), full(path)),
  };
}

export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();

export const expectText = (text: string | RegExp) =>
  expect.element(page.getByText(text, { exact: true }).last()).toBeVisible();

/** Both taps arrive before the page is rendered again. Waits until the button takes taps. */
export async function doubleTap(target: Locator): Promise<void> {
  await target.click({ trial: true });
  const element = target.element() as HTMLElement;
  element.click();
  element.click();
}
