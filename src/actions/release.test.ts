/*
 * Covers the update check from comparing versions to the user's answer in the dialog. A local
 * server plays the release feed and answers with whatever tag the test has set. The dialog is
 * answered through the queue of waiting messages, as no interface is shown.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { newStore } from '../common/atoms.ts';
import { packageInfo } from '../common/build-info.ts';
import { Http } from '../common/http/http.ts';
import { waitingMessages } from '../navigation/messages.ts';
import { appSettingProvider } from '../providers/settings.ts';
import { checkForUpdate, compareVersions, parseReleaseBody, Release, showUpdateDialog } from './release.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

// Numbers are compared as numbers, so 10 is above 9. A missing patch or build number counts as 0,
// which makes 1.2 equal to 1.2.0 and puts 1.2.3 below 1.2.3+1.
test.each([
  ['1.2.10', '1.2.9', 1],
  ['1.2', '1.2.0', 0],
  ['1.2.3+5', '1.2.3+12', -1],
  ['1.2.3', '1.2.3+1', -1],
])('version %s against %s', (a, b, sign) => {
  // The comparison returns a difference, such as -7 for builds 5 and 12, so only its sign is
  // checked.
  expect(Math.sign(compareVersions(a, b))).toBe(sign);
});

test('only a newer release is returned, and a response without a valid version fails', async () => {
  let tag: unknown;
  const feed = createServer((_request, response) => response.end(JSON.stringify({ tag_name: tag })));
  await once(feed.listen(0, '127.0.0.1'), 'listening');
  const check = async (name: unknown) => {
    // The server reads this variable when it answers, so the checks have to run one after another.
    tag = name;
    const url = `http://127.0.0.1:${(feed.address() as AddressInfo).port}`;
    return (await checkForUpdate(new Http(), url))?.version;
  };
  // The `v` is removed only for the comparison and stays in the returned version. The app's own
  // version is not newer, so the result is null.
  expect([await check('v999.0.0'), await check(`v${packageInfo.version}`)]).toEqual(['v999.0.0', undefined]);
  // One tag is not a string and the other has no digits. Both end in the same network error.
  for (const broken of [null, 'latest']) await expect(check(broken)).rejects.toThrow('Network exception');
  feed.close();
});

test('"Don’t remind again" disables the automatic check', async () => {
  const store = newStore();
  // The item with nothing after its space is empty and filtered out. The bare hyphen has no space,
  // so it does not match.
  expect(parseReleaseBody('New:\n- Fix A\n- \n-\n- Fix B')).toEqual(['Fix A', 'Fix B']);
  // Not awaited yet, because the promise settles only once the dialog is answered.
  const shown = showUpdateDialog(store, Release({ version: 'v2' }));
  const question = waitingMessages.questions.items.get().at(-1)!;
  expect(question).toMatchObject({ options: { cancelText: "Don't remind again" } });
  // False stands for the cancel button, which turns the setting off only in an automatic check
  // like this one.
  waitingMessages.questions.resolve(question, false);
  await shown;
  expect(store.get(appSettingProvider).autoCheckUpdate).toBe(false);
});
