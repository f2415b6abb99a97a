/** Commands that run in Node on behalf of component tests, which run in the browser. */
import { runInThisContext } from 'node:vm';
import type { BrandValues } from '../bridge/contract.ts';
import { startPanel, type Panel } from './panel/start-panel.ts';
import { freePort } from './servers.ts';
import { startHost, type HostOptions, type TestHost } from './start-host.ts';

/**
 * The browser gets plain data only. The live objects stay here and are looked up by the folder or
 * URL it sends back.
 */
const hostsByFolder = new Map<string, TestHost>();
const panelsByUrl = new Map<string, Panel>();

export const browserCommands = {
  async startHost(_context: unknown, options: HostOptions) {
    const host = await startHost(options);
    hostsByFolder.set(host.folder, host);
    return { address: host.address, facts: host.facts, folder: host.folder };
  },
  async stopHost(_context: unknown, folder: string) {
    // An unknown folder is ignored.
    await hostsByFolder.get(folder)?.stop();
  },
  freePort: (_context: unknown) => freePort(),
  async startPanel(_context: unknown): Promise<{ url: string; brand: BrandValues }> {
    const panel = await startPanel();
    panelsByUrl.set(panel.url, panel);
    return { url: panel.url, brand: panel.brand };
  },
  async onPanel(_context: unknown, url: string, source: string, argument: unknown): Promise<unknown> {
    // The parentheses turn the text into an expression whose value is the function. It runs with
    // Node's globals but sees no variables of this module or of the test that wrote it.
    const work = runInThisContext(`(${source})`) as (panel: Panel | undefined, argument: unknown) => unknown;
    return work(panelsByUrl.get(url), argument);
  },
  async stopPanel(_context: unknown, url: string) {
    await panelsByUrl.get(url)?.stop();
  },
};

/**
 * Removes the context that Vitest passes first: `stopHost(context, folder)` here is
 * `stopHost(folder)` in the browser.
 */
type WithoutContext<T> = {
  [Name in keyof T]: T[Name] extends (context: unknown, ...args: infer A) => infer R
    ? (...args: A) => R
    : never;
};

/**
 * Gives `commands` in component tests these signatures.
 */
declare module 'vitest/browser' {
  interface BrowserCommands extends WithoutContext<typeof browserCommands> {}
}
