import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { Statement } from '../../../bridge/contract.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { scriptsDao } from '../../database/scripts-dao.ts';
import { Script } from '../../models/overwrite.ts';
import { newProfile } from '../../models/profile.ts';
import { Rule } from '../../models/rule.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { GlobalRules, globalRulesProvider, ProfileCustomRules, profileCustomRulesProvider } from './rules.ts';
import { Scripts, scriptsProvider } from './scripts.ts';

let host: TestHost;
let store: Store;
beforeEach(async () => {
  host = await connectHost();
  store = newStore();
});
afterEach(() => host.stop());

const script = (id: bigint, label = '') => Script({ id, label, lastUpdateTime: { us: 1500, utc: true } });
const labels = () => store.get(scriptsProvider)?.map(({ label }) => label);
const rule = (id: bigint, order: string | null = null) => Rule({ id, ruleAction: 'MATCH', order });

/** Subscribes to the scripts. Returns an array that collects the labels of every published list. */
async function watchScripts() {
  const shown: (string[] | undefined)[] = [];
  store.sub(scriptsProvider, () => shown.push(labels()));
  await vi.waitFor(() => expect(labels()).toBeDefined());
  return shown;
}

test('changes show immediately, and rapid ones never bring back a stale list', async () => {
  const shown = await watchScripts();
  const put = (label: string) => store.set(Scripts.putScript, script(1n, label));
  const writes = ['a', 'b', 'c', 'd'].map(put);
  expect(labels()).toEqual(['d']);
  expect(await Promise.all(writes)).toEqual(Array(4).fill('written'));
  expect(shown).toEqual([[], ['a'], ['b'], ['c'], ['d']]);

  for (const label of 'efghijklmnopqrstuvwxyz') {
    await scriptsDao.put(script(2n, `not ${label}`));
    await new Promise(setImmediate); // a read of the list from before this change is in flight
    const known = shown.length;
    await put(label);
    await vi.waitFor(() => expect(labels()).toEqual([label, `not ${label}`]));
    expect(new Set(shown.slice(known).map((list) => list?.[0]))).toEqual(new Set([label]));
  }
});

test('a failed write is rolled back with a message, and the changes around it are kept', async () => {
  await watchScripts();
  const refuse = `CREATE TRIGGER full BEFORE INSERT ON scripts WHEN new.label = 'bad' BEGIN SELECT raise(ABORT, 'no room'); END`;
  await bridge.call('sql.run', 'database.sqlite', [Statement({ sql: refuse })]);
  const changes = [script(1n, 'a'), script(2n, 'bad'), script(3n, 'c')];
  const outcomes = await Promise.all(changes.map((each) => store.set(Scripts.putScript, each)));
  expect(outcomes).toEqual(['written', 'failed', 'written']);
  const notice = waitingMessages.notices.items.get().at(-1)!;
  waitingMessages.notices.resolve(notice);
  expect(notice.text).toBe('The change could not be saved: no room');
  await vi.waitFor(() => expect(labels()).toEqual(['a', 'c']));
  expect(await scriptsDao.all()).toEqual(store.get(scriptsProvider));
});

test('a list without subscribers is queried before it is changed', async () => {
  await store.set(GlobalRules.putRule, rule(1n));
  await store.set(GlobalRules.putRule, rule(2n));
  expect(store.get(globalRulesProvider)).toBeNull();
  expect(await rulesDao.globalRules()).toEqual([rule(2n, 'Zz'), rule(1n, 'a0')]);
});

test.each([
  { list: 'a long list', orders: null },
  { list: 'a list with duplicate keys', orders: ['a0', 'a1', 'a1', 'a1', 'a2'] },
  { list: 'a list without order keys', orders: [null, null, null, null, null] },
])('moves, additions and deletions in $list survive a restart', async ({ orders }) => {
  const profile = newProfile();
  const size = orders?.length ?? 3000;
  await profilesDao.put(profile);
  const rules = Array.from({ length: size }, (_, i) => rule(BigInt(i + 1), orders?.[i]));
  await setProfileCustomData(profile.id, [], rules);
  if (orders) await rulesDao.setOrder(rules, { profileId: profile.id, scene: 'custom' });
  const list = profileCustomRulesProvider(profile.id);
  const stop = store.sub(list, () => {});
  await vi.waitFor(() => expect(store.get(list)).toHaveLength(size));

  const changes = [
    store.set(ProfileCustomRules.reorder, profile.id, 0, 3),
    store.set(ProfileCustomRules.reorder, profile.id, size - 1, 1),
    store.set(ProfileCustomRules.putRule, profile.id, rule(9999n)),
    store.set(ProfileCustomRules.reorder, profile.id, 2, size + 1),
    store.set(ProfileCustomRules.deleteRules, profile.id, [3n]),
  ];
  const ids = Array.from({ length: size }, (_, i) => BigInt(i + 1));
  const rest = ids.slice(3, -1);
  const expected = [9999n, 2n, 1n, ...rest, ids.at(-1)];
  const shown = () => store.get(list)?.map(({ id }) => id);
  expect(shown()).toEqual(expected);
  expect(new Set(await Promise.all(changes))).toEqual(new Set(['written']));

  const stored = async () => (await rulesDao.customRules(profile.id)).map(({ id }) => id);
  expect(await stored()).toEqual(shown());
  stop();
  await host.kill();
  const killed = host;
  onTestFinished(() => killed.stop());
  host = await connectHost({ folder: host.folder });
  expect(await stored()).toEqual(expected);
});
