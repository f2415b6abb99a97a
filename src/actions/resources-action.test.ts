/*
 * Runs the resource actions against a real test host and core, with a stub only where a user would
 * pick a file. The setup writes a configuration with three file providers, has the core load it,
 * and copies the core's provider list into the store, where the actions and the lookups here find
 * it. The tests share that state, and the side-loading test rewrites one provider's file. Outcomes
 * are read from the waiting messages, the store and the host's files.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { storeWithCore } from '../../testing/app-core.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { appPath } from '../common/app-path.ts';
import type { Store } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { SetupParams } from '../models/core-protocol.ts';
import { picker } from '../native/picker.ts';
import { waitingMessages } from '../navigation/messages.ts';
import { providersProvider } from '../providers/proxies.ts';
import { isForeignFile } from './own-files.ts';
import { resourcesActionProvider } from './resources-action.ts';

let host: TestHost;
let store: Store;
beforeAll(async () => {
  host = await connectHost();
  store = await storeWithCore();
  await bridge.call('file.write', 'sets/good.yaml', 'proxies: [{ name: a, type: direct }]');
  await bridge.call(
    'file.write',
    appPath.config,
    `proxy-providers:
  good: { type: file, path: sets/good.yaml }
  missing: { type: file, path: sets/missing.yaml }
  sly: { type: file, path: sets/../config.yaml }`,
  );
  // The core has to load the configuration before it can report providers, so this comes after the
  // writes and before the list is fetched.
  await coreController.setupConfig(SetupParams({ selectedMap: new Map(), testUrl: '' }));
  store.set(providersProvider, await coreController.getExternalProviders());
});
afterEach(() => vi.restoreAllMocks());
afterAll(() => host.stop());

/**
 * Reads the store on each call, because a side-load puts an updated provider there and an object
 * kept from earlier would show the old count.
 */
const provider = (name: string) => store.get(providersProvider).find((each) => each.name === name)!;
const resources = () => store.get(resourcesActionProvider);

test('failures of a refresh of all providers are shown together', async () => {
  await resources().updateProviders();
  const question = waitingMessages.questions.items.get().at(-1)!;
  // The action does not wait for its dialog, so the question would stay open unless it is answered
  // here.
  waitingMessages.questions.resolve(question, undefined);
  expect(question).toMatchObject({ kind: 'updates' });
  // Another kind of question makes this `false`, and the checks below then fail.
  const names = question.kind === 'updates' && question.messages.map(({ label }) => label);
  expect(names).toContain('missing');
  expect(names).not.toContain('good');
});

test('a picked file replaces the old one only if the core accepts it', async () => {
  const pick = async (content: string | Uint8Array) => {
    await bridge.call('file.write', 'temporary/picked', content);
    vi.spyOn(picker, 'pickFile').mockResolvedValue({ name: 'picked', path: 'temporary/picked' });
  };
  const two = 'proxies: [{ name: a, type: direct }, { name: b, type: direct }]';
  await pick(two);
  await resources().sideLoadProvider(provider('good'));
  expect(provider('good').count).toBe(2);
  // In Latin-1 the "ö" is the single byte 0xF6, which is invalid UTF-8, so decoding throws before
  // the core is asked. `<html>` decodes well and is refused by the core instead. Both stop ahead
  // of the file write.
  const latin1 = Buffer.from('proxies: [{ name: Köln, type: direct }]', 'latin1');
  for (const refused of ['<html>', latin1]) {
    await pick(refused);
    await resources().sideLoadProvider(provider('good'));
    expect(await bridge.call('file.readText', 'sets/good.yaml')).toBe(two);
  }
  const config = await bridge.call('file.readText', appPath.config);
  // The content is the one accepted above, so only the path can be the reason for a refusal:
  // `sets/../config.yaml` is the configuration itself.
  await pick(two);
  await resources().sideLoadProvider(provider('sly'));
  expect(await bridge.call('file.readText', appPath.config)).toBe(config);
  expect(waitingMessages.notices.items.get().at(-1)?.text).toContain('belongs to the app');
});

// Paths count by where they lead: `profiles/providers/../1.yaml` is really `profiles/1.yaml`, a
// profile.
test.each([
  ['profiles/providers/1/abc', true],
  ['./sets/a.yaml', true],
  ['profiles/1.yaml', false],
  ['profiles/providers/../1.yaml', false],
  ['DATABASE.sqlite-wal', false],
  ['shared_preferences.json', false],
  ['ASN.mmdb', false],
  ['../secrets/key', false],
  ['/etc/passwd', false],
])('whether %s may be replaced: %s', (path, isForeign) => {
  expect(isForeignFile(path)).toBe(isForeign);
});
