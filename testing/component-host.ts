/** A real host for a component test, which runs in the browser. */
import { beforeEach } from 'vitest';
import { commands } from 'vitest/browser';
import { attachHost } from '../bridge/client.ts';
import type { HostAddress } from '../bridge/host-connection.ts';
import type { HostOptions } from './start-host.ts';

interface ComponentHost extends HostAddress {
  /** The host's data folder. */
  folder: string;
}

/** Starts a host and connects the bridge to it. `stop` ends it and deletes its folder. */
export async function connectComponentHost(
  options: HostOptions = {},
): Promise<ComponentHost & { stop: () => Promise<void> }> {
  const host = await commands.startHost({ ...options, origins: [location.origin] });
  const disconnect = attachHost(host);
  return {
    ...host,
    async stop() {
      disconnect();
      await commands.stopHost(host.folder);
    },
  };
}

/** Gives each test of a file a host of its own. */
export function hostForEachTest(): void {
  beforeEach(async () => (await connectComponentHost()).stop);
}
