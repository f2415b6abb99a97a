/** The simulated device: its channels, networks, links, download folder and settings page. */
import { networkInterfaces } from 'node:os';
import { BridgeError, chatChannel } from '../../bridge/contract.ts';
import { equal } from '../../values/equal.ts';
import { ReadError } from '../../values/record.ts';
import { startCoreService } from '../core/service.ts';
import { insideHome } from '../inside-home.ts';
import type { Device, Handlers } from '../handlers.ts';
import { print } from '../print.ts';
import type { Route } from '../server.ts';
import { appChannel, installerChannel, wifiChannel, type Channel, type Shortcut } from './channels.ts';
import { supportChat } from './chat.ts';
import { saveToDownloads } from './downloads.ts';
import { openUrl } from './open-address.ts';
import { phonePage } from './phone-page.ts';

/**
 * Taking the signatures from `Handlers` makes the compiler report a call that no longer fits.
 */
type PhoneCalls = Pick<
  Handlers,
  | 'channel.invoke'
  | 'phone.open'
  | 'phone.connections'
  | 'phone.interfaces'
  | 'phone.saveFile'
  | 'phone.takeLink'
  | 'phone.log'
>;

interface PhoneService {
  calls: PhoneCalls;
  routes: Readonly<Record<string, Route>>;
  stop(): Promise<void>;
}

/**
 * Builds the device's parts around shared state. The core service and the file watcher start at
 * once, so the caller has to call `stop` to end them.
 */
export function phoneService(device: Device): PhoneService {
  const { file, folder, home } = device;
  // One object shared by the app's channel and the settings page. It has to be changed in place,
  // because the page reads the label from it each time it is shown.
  const shortcut: Shortcut = { label: null };
  const core = startCoreService(device);
  const chat = supportChat((method, argument) =>
    device.send('channel.event', { channel: chatChannel, method, argument }),
  );
  // Links wait here in order of arrival until the app takes them, one per call.
  const waitingLinks: string[] = [];
  // The state last reported to the app, against which file changes are compared.
  let network = { connections: file.now.connections, wifi: file.now.wifi };

  const channels: ReadonlyMap<string, Channel> = new Map([
    ['com.tarnwell.brask/app', appChannel(device, shortcut)],
    ['com.tarnwell.brask/apk_installer', installerChannel(device)],
    [chatChannel, chat.channel],
    ['wifi_ssid', wifiChannel(device)],
  ]);

  // Passes calls for the core's channel straight on and looks up the others by channel and method.
  async function invoke(channel: string, method: string, argument: unknown): Promise<unknown> {
    if (channel === 'com.tarnwell.brask/service') return core.invoke(method, argument);
    const methods = channels.get(channel);
    // Checks own properties, because a name such as `constructor` would otherwise find an
    // inherited function.
    if (!methods || !Object.hasOwn(methods, method))
      throw new BridgeError('not-implemented', `This phone has no ${method} on ${channel}`);
    try {
      // The `await` is needed: without it, a rejected promise would leave the function without
      // passing through the catch below.
      return await methods[method]?.(argument);
    } catch (error) {
      // An argument of the wrong shape becomes `bad-argument`. Other errors keep their own code,
      // such as the chat's `NO_SESSION` failure.
      if (error instanceof ReadError) throw new BridgeError('bad-argument', `${method}: ${String(error)}`);
      throw error;
    }
  }

  const pressTile = (method: 'start' | 'stop' | 'toggle') =>
    device.send('channel.event', { channel: 'com.tarnwell.brask/tile', method, argument: null });

  const page = phonePage(
    {
      description: () => file.text(),
      describe: (text) => file.save(text),
      shortcutLabel: () => shortcut.label,
      chatFacts: chat.facts,
      pressTile,
      // Only the app knows whether a VPN that is off is stopped or paused.
      pressShortcut: () => pressTile('toggle'),
      // The link is queued before the event goes out, so an app that reacts at once finds it. The
      // event carries no link; the app fetches it with `phone.takeLink`.
      openLink(link) {
        waitingLinks.push(link);
        device.send('phone.link', null);
      },
    },
    () => device.address(),
  );

  // Runs on each change of the file, including edits to `sdk` or the packages, so unrelated
  // changes are filtered out here.
  const stopWatching = file.watch(({ connections, wifi }) => {
    // Going from one Wi-Fi to another changes only the name.
    if (equal({ connections, wifi }, network)) return;
    network = { connections, wifi };
    device.send('phone.connections', [...connections]);
  });

  // `phone.connections` reads the file again instead of using `file.now`, so it sees an edit that
  // the watcher has not yet reported.
  return {
    calls: {
      'channel.invoke': invoke,
      'phone.open': openUrl,
      'phone.connections': async () => [...(await file.read()).connections],
      'phone.interfaces': () =>
        Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
          addresses.map(({ address, family, internal }) => ({ name, address, family, isInternal: internal })),
        ),
      'phone.saveFile': async (path, name) => saveToDownloads(folder, await insideHome(home, path), name),
      'phone.takeLink': () => waitingLinks.shift() ?? null,
      'phone.log'(line) {
        print(`app: ${line}`);
        return null;
      },
    },
    routes: { '/phone': page },
    async stop() {
      // Stops watching first, so that no further file changes are picked up while the core shuts
      // down.
      stopWatching();
      await core.stop();
    },
  };
}
