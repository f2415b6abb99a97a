/*
 * Tests label numbering as a pure function, then the profile list against the database reached
 * through a test host. The host is started once for the file, while each test gets a new store, so
 * the list in memory starts empty whatever the database holds. The list test therefore begins with
 * replaceAll, which brings both to a known state.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { Profile } from '../../models/profile.ts';
import { Profiles, profilesProvider, withUniqueLabel } from './profiles.ts';

let host: TestHost;
let store: Store;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());
beforeEach(() => void (store = newStore()));

const profile = (id: number, label = '') => Profile({ id: BigInt(id), label, autoUpdateDuration: 0 });
const ids = (profiles: readonly Profile[]) => profiles.map(({ id }) => Number(id));

// "(5)" is all suffix, so it becomes "(6)". Outer spaces are ignored when labels are compared, yet
// a free label is returned as given. A blank label counts as the profile's ID, here "7".
test.each([
  { taken: ['Work', 'Work(1)'], label: 'Work', given: 'Work(2)' },
  { taken: Array.from({ length: 101 }, (_, i) => (i ? `A(${i})` : 'A')), label: 'A', given: 'A(101)' },
  { taken: ['(5)'], label: '(5)', given: '(6)' },
  { taken: ['Work'], label: '  Work ', given: 'Work(1)' },
  { taken: ['Home'], label: '  Work ', given: '  Work ' },
  { taken: ['Home'], label: ' ', given: ' ' },
  { taken: ['7'], label: ' ', given: '7(1)' },
])('a profile labelled "$label" is stored as "$given"', ({ taken, label, given }) => {
  const others = taken.map((other, i) => profile(100 + i, other));
  expect(withUniqueLabel([...others, profile(7, label)], profile(7, label)).label).toBe(given);
});

test('the displayed list matches the stored one, including its order', async () => {
  await store.set(Profiles.replaceAll, [profile(3), profile(1), profile(2)]);
  const updated = { lastUpdateDate: { us: 1_700_000_000_123_456, utc: true } };
  // Started without awaiting in between, so each change has to build on the result of the one
  // before.
  const changes = [
    store.set(Profiles.putProfile, profile(4, 'new')),
    store.set(Profiles.reorderAll, [profile(2), profile(3), profile(1)]),
    store.set(Profiles.updateProfile, 3n, (old: Profile) => ({ ...old, ...updated })),
    store.set(Profiles.deleteProfile, 1n),
  ];
  // Read before the writes are awaited. Profile 4 is missing from the given order and goes last:
  // 2, 3, 1, 4; deleting 1 leaves 2, 3, 4.
  const shown = store.get(profilesProvider);
  expect(ids(shown)).toEqual([2, 3, 4]);
  // The list already holds the stored form of the date, cut to whole seconds and no longer UTC.
  expect(shown[1]?.lastUpdateDate).toEqual({ us: 1_700_000_000e6, utc: false });
  expect(await Promise.all(changes)).toEqual(Array(4).fill('written'));
  expect(await profilesDao.all()).toEqual(shown);
  expect(await store.set(Profiles.updateProfile, 1n, (old: Profile) => old)).toBe('rejected');
  expect(ids(await profilesDao.all())).toEqual([2, 3, 4]);
});
