/** `phone.json`: the properties of the simulated device. It can be edited while the host runs. */
import { watch } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { bool, choice, int, list, record, text, type Of } from '../../values/record.ts';
import { serialized, nullIfMissing, replaceFile } from '../disk.ts';

const PhonePackage = record('PhonePackage', {
  packageName: text,
  label: text,
  system: bool.or(false),
  internet: bool.or(true),
  lastUpdateTime: int.or(0),
});
const Wifi = record('Wifi', { ssid: text.or(null) });

const installed = (
  id: string,
  label: string,
  updated: string,
  more: { system?: true; internet?: false } = {},
) => PhonePackage({ packageName: `org.example.${id}`, label, lastUpdateTime: Date.parse(updated), ...more });

export const PhoneDescription = record('PhoneDescription', {
  platform: choice('Platform', ['android', 'linux', 'macos', 'windows']).or('android'),
  /** The API level of the device's system; 0 on platforms without one. */
  sdk: int.or(34),
  /** The kinds of network in use: wifi, mobile, ethernet, vpn, other. */
  connections: list(text).or(['wifi']),
  wifi: Wifi.or(Wifi({ ssid: 'Home' })),
  /** 0 granted, 1 denied, 2 denied permanently. */
  locationPermission: int.or(1),
  /** The simulated user's response to the permission prompt, with the same values. */
  locationAnswer: int.or(0),
  batteryOptimizationDisabled: bool.or(false),
  installApk: choice('InstallAnswer', ['accept', 'refuse']).or('accept'),
  packages: list(PhonePackage).or([
    installed('browser', 'Browser', '2025-01-01'),
    installed('calendar', 'Calendar', '2024-01-01', { system: true, internet: false }),
    installed('camera', 'Camera', '2024-03-10', { system: true, internet: false }),
    installed('mail', 'Mail', '2025-02-14'),
    installed('maps', 'Maps', '2024-11-30'),
    installed('messages', 'Messages', '2025-03-02', { system: true }),
    installed('music', 'Music', '2024-08-19'),
    installed('notes', 'Notes', '2023-12-05', { internet: false }),
    installed('pay', 'Pay', '2025-01-20'),
    installed('video', 'Video', '2024-06-01'),
  ]),
  chinaPackages: list(text).or(['org.example.pay', 'org.example.video']),
});
export type PhoneDescription = Of<typeof PhoneDescription>;

export class PhoneFile {
  readonly #path: string;
  /** The most recently read description. */
  now = PhoneDescription();

  constructor(folder: string) {
    this.#path = join(folder, 'phone.json');
  }

  text(): Promise<string> {
    return readFile(this.#path, 'utf8');
  }

  /** Reads the file again. If it is invalid, logs the error and keeps the previous description. */
  async read(): Promise<PhoneDescription> {
    const source = await nullIfMissing(this.text());
    try {
      if (source === null) await this.save(writeJson(this.now, 2));
      // An editor may empty the file before it writes.
      else if (source) this.now = PhoneDescription.read(parseJson(source));
    } catch (error) {
      console.error(`phone.json cannot be read: ${(error as Error).message}`);
    }
    return this.now;
  }

  /** Throws without changing anything if `source` is not a valid description. */
  async save(source: string): Promise<void> {
    const description = PhoneDescription.read(parseJson(source));
    await serialized(this.#path, () => replaceFile(this.#path, source));
    this.now = description;
  }

  async change(change: Partial<PhoneDescription>): Promise<void> {
    await this.save(writeJson({ ...(await this.read()), ...change }, 2));
  }

  /** Watches the file for changes. Returns the unsubscribe function. */
  watch(changed: (description: PhoneDescription) => void): () => void {
    const name = basename(this.#path);
    // Watch the folder, because a watcher on the file is lost when the file is replaced.
    const watcher = watch(dirname(this.#path), { persistent: false }, (_, file) => {
      if (file === name) void this.read().then(changed);
    });
    watcher.on('error', () => watcher.close());
    return () => watcher.close();
  }
}
