/** The app's connect flow without its screens, on a real host and core, with calls that a test can hold or stub. */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { runClockProvider } from '../src/actions/connect/run-clock.ts';
import { setupActionProvider } from '../src/actions/setup-action.ts';
import { appPath } from '../src/common/app-path.ts';
import type { Store } from '../src/common/atoms.ts';
import { deferred } from '../src/common/timing.ts';
import { coreController } from '../src/core/core-controller.ts';
import { service, serviceChannel } from '../src/core/service.ts';
import { coreManager } from '../src/manager/core-manager.ts';
import { vpnManager } from '../src/manager/vpn-manager.ts';
import type { PatchBraskConfig } from '../src/models/core-settings.ts';
import { newProfile } from '../src/models/profile.ts';
import { waitingMessages } from '../src/navigation/messages.ts';
import { Profiles } from '../src/providers/database/profiles.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import { initProvider, isListeningProvider, isStartProvider } from '../src/providers/running.ts';
import { currentProfileIdProvider, patchBraskConfigProvider } from '../src/providers/settings.ts';
import { storeWithCore } from '../testing/app-core.ts';
import { freePort, isListening } from '../testing/servers.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';

/**
 * The group has the same name in each profile, but its first member is the profile's own proxy,
 * which is how `expectActive` tells two profiles apart. `MATCH,DIRECT` keeps traffic away from
 * that proxy.
 */
export const profileText = (name: string) => `
proxies: [{ name: ${name}, type: http, server: 127.0.0.1, port: 1 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${name}, DIRECT] }]
rules: ["MATCH,DIRECT"]`;
export const invalidText = 'proxy-groups: [{ name: X, type: select, proxies: [Nope] }]\nrules: ["MATCH,X"]';

export const portInUse = (port: number) =>
  `Port ${port} is in use. Close the app that uses it, or choose another port in the settings.`;
/**
 * Goes through `bridge.invoke`, so a running `ConnectApp` records it in `sent` as `crash`.
 */
export const crashCore = () => bridge.invoke(serviceChannel, 'invokeAction', '{"method":"crash","id":"1"}');

export const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);
export function clearNotices() {
  for (const notice of waitingMessages.notices.items.get()) waitingMessages.notices.resolve(notice);
}

export class ConnectApp {
  /** The calls sent to the VPN service and the core, in order. */
  readonly sent: string[] = [];
  /** One-time stubs for the next call of each name. */
  readonly stubs = new Map<string, (send: () => Promise<unknown>) => Promise<unknown>>();
  readonly #stopManagers: (() => void)[];

  static async start(): Promise<ConnectApp> {
    const [host, port] = await Promise.all([connectHost(), freePort()]);
    return new ConnectApp(host, await storeWithCore(), port);
  }

  private constructor(
    readonly host: TestHost,
    readonly store: Store,
    /** Where the proxy is expected to listen. */
    public port: number,
  ) {
    // The port has to be set before the managers start. The spy comes last, so calls made up to
    // then are not in `sent`.
    this.changeSettings({ mixedPort: port });
    this.#stopManagers = [coreManager(store), vpnManager(store)];
    clearNotices();
    this.#spyOnCalls();
  }

  async stop(): Promise<void> {
    // Real time comes back first, as the waits below could hang on fake timers.
    vi.useRealTimers();
    vi.unstubAllGlobals();
    // The managers go before the status changes, so that they no longer react to it.
    for (const stop of this.#stopManagers) stop();
    await this.setup.updateStatus(false);
    vi.restoreAllMocks();
    await this.host.stop();
    clearNotices();
  }

  get setup() {
    return this.store.get(setupActionProvider);
  }

  changeSettings(change: Partial<PatchBraskConfig>): void {
    this.store.set(patchBraskConfigProvider, (patch) => ({ ...patch, ...change }));
  }

  /** Selects the first profile added, as if before startup had finished. */
  async addProfile(label: string, text: string | null = profileText(label), url = ''): Promise<bigint> {
    const profile = newProfile({ label, url });
    if (text !== null) await bridge.call('file.write', appPath.profile(profile.id), text);
    await this.store.set(Profiles.putProfile, profile);
    // A second profile does not replace the selection: with `current` already set, `??` keeps it.
    this.store.set(currentProfileIdProvider, (current) => current ?? profile.id);
    this.store.set(initProvider, true);
    return profile.id;
  }

  /** Holds the response to the next call of that name. Once it arrives, resolves with a release function. */
  holdResponse(name: string): Promise<() => void> {
    return new Promise((held) =>
      this.stubs.set(name, async (send) => {
        // The real call is finished before `held` runs. So at that moment the host has answered
        // while the app still waits, until the gate opens.
        const [response, gate] = [await send(), deferred()];
        held(gate.resolve);
        await gate.promise;
        return response;
      }),
    );
  }

  /** Occupies the proxy's port. Returns the function that frees it. */
  async blockPort() {
    // Connections are destroyed at once because `close` calls back only after the last one has
    // ended.
    const blocker = createServer((socket) => socket.destroy()).listen(this.port, '127.0.0.1');
    await once(blocker, 'listening');
    return () => new Promise((closed) => blocker.close(closed));
  }

  /**
   * `isShownStarted` is separate for the time when the app shows a started connection that does
   * not run. `expectRunning(false, { isShownStarted: true })` wants no VPN service and a closed
   * port, but the start state and the clock on.
   */
  expectRunning(isRunning: boolean, { isShownStarted = isRunning } = {}): Promise<void> {
    return vi.waitFor(async () => {
      // Both values are read before they are compared, so a failure shows them together.
      const actual = { vpn: (await service.runningSince()) !== null, port: await isListening(this.port) };
      expect(actual).toEqual({ vpn: isRunning, port: isRunning });
      expect(this.store.get(isListeningProvider)).toBe(isRunning);
      expect(this.store.get(isStartProvider)).toBe(isShownStarted);
      expect(this.store.get(runClockProvider).isRunning).toBe(isShownStarted);
    });
  }

  expectActive(id: bigint, proxy: string): Promise<void> {
    return vi.waitFor(async () => {
      expect(this.store.get(currentProfileIdProvider)).toBe(id);
      expect([...(await coreController.getProxies()).proxies.keys()]).toContain(proxy);
      // For `profileText('A')` the group's members are A and DIRECT, so `all[0]` is A. The app's
      // list may lag behind the core's, so both are checked.
      expect(this.store.get(groupsProvider)[1]?.all[0]?.name).toBe(proxy);
    });
  }

  #spyOnCalls(): void {
    // Bound before the spy takes its place. `send` would otherwise call the mock again, without
    // end.
    const invoke = bridge.invoke.bind(bridge);
    vi.spyOn(bridge, 'invoke').mockImplementation((channel, method, argument) => {
      // Core actions share the method `invokeAction` and carry their real name in the JSON
      // argument, so stubs and `sent` use that name.
      const name =
        method === 'invokeAction' ? (JSON.parse(argument as string) as { method: string }).method : method;
      const send = () => invoke(channel, method, argument);
      const stub = this.stubs.get(name);
      // Removed before it runs, so a second call of the same name goes through while the first is
      // still held.
      this.stubs.delete(name);
      this.sent.push(name);
      return stub ? stub(send) : send();
    });
  }
}
