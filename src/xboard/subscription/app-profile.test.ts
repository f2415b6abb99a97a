/*
 * Drives the panel module against a real host process and checks that a synced subscription's
 * profile row, file and index row come and go together. The tests sign in and sync, then
 * interrupt: they hold a call and kill the host, damage the index, make a read or a deletion fail,
 * or restore a backup. What is left on disk afterwards is compared with one complete profile or
 * with none. A restart yields a new store, and later steps have to use that one.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { holdCall } from '../../../testing/hold-call.ts';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { signIn, startModule, stopModule } from '../../../testing/panel/start-module.ts';
import { noProfiles, storedProfiles } from '../../../testing/panel/synced-profiles.ts';
import { connectHost } from '../../../testing/start-host.ts';
import { backupActionProvider } from '../../actions/backup/backup-action.ts';
import { appPath } from '../../common/app-path.ts';
import type { Store } from '../../common/atoms.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { newProfile } from '../../models/profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { appSettingProvider, currentProfileIdProvider } from '../../providers/settings.ts';
import { SecureItems } from '../session/secure-items.ts';
import { authStateNotifierProvider } from '../session/session.ts';
import { ownerKeyProvider, xboardSdkProvider } from '../state.ts';
import { subscriptionServiceProvider } from './sync.ts';

const anna = 'anna@example.com';
const sync = (store: Store) => store.get(subscriptionServiceProvider).sync();
const signOut = (store: Store) => store.get(authStateNotifierProvider).signOut();

/** There is one profile: the current one, indexed for the signed-in account. */
async function expectOnlyOwnProfile(store: Store) {
  const id = store.get(currentProfileIdProvider);
  // Arrays must match in length too, so a leftover row, file or index entry fails here. An
  // unselected profile also fails, as its id would differ from the current one.
  expect(await storedProfiles()).toMatchObject({
    rows: [{ id, label: '我的套餐' }],
    files: [expect.stringContaining('节点选择')],
    index: [{ profileId: id, flavorId: 'sample', owner: store.get(ownerKeyProvider) }],
  });
}

/**
 * The new host opens the same folder, so the restarted module finds just what had reached the
 * disk. `whileDead` runs between the two hosts, when neither has the files open.
 */
async function killAndRestart(
  { panel, host, store }: Awaited<ReturnType<typeof startPanelApp>>,
  whileDead?: () => Promise<void>,
) {
  stopModule(store);
  await host.kill();
  await whileDead?.();
  const again = await connectHost({ folder: host.folder, brand: panel.brand });
  onTestFinished(() => again.stop());
  return startModule();
}

// The cases follow the write order of `putProfile`. A kill at the file or the row leaves an index
// row without a profile; `classifyProfiles` then finds no `own` and lists that id for removal.
test.each([
  ['the index row', /insert into .*xboard_profile_index/],
  ['the file', /file\.move.*profiles/],
  ['the row', /insert into ..profiles/],
])('a kill before %s is written leaves one profile after the restart', async (_, step) => {
  const app = await startPanelApp();
  // Signing in starts a sync by itself, so the hold must be in place before it.
  const { reached } = holdCall(step);
  await signIn(app.store, anna);
  await reached;
  const store = await killAndRestart(app);
  expect(await sync(store)).toBe('ok');
  await expectOnlyOwnProfile(store);
});

// The index row is deleted last, so after each of these kills it still leads the next start to the
// remains.
test.each([
  ['the file', /file\.delete.*profiles/],
  ['the row', /delete from ..profiles/],
  ['the index row', /delete from .*xboard_profile_index/],
])('a sign-out that is killed before it deletes %s is finished at the next start', async (_, step) => {
  const app = await startPanelApp({ email: anna });
  await sync(app.store);
  const { reached } = holdCall(step);
  // Not awaited, because the removal it starts is being held.
  void signOut(app.store);
  await reached;
  // With the token still stored, the next start would restore the session and rightly keep the
  // profile.
  await expect.poll(() => app.store.get(xboardSdkProvider)!.getToken()).toBeNull();
  await killAndRestart(app);
  expect(await storedProfiles()).toEqual(noProfiles);
});

test.each([
  ['overwritten', (file: Buffer) => file.fill('x')],
  ['cut off', (file: Buffer) => file.subarray(0, 4096)],
])('an index that was %s is rebuilt for the signed-in account', async (_, damage) => {
  const app = await startPanelApp({ email: anna });
  await sync(app.store);
  const id = app.store.get(currentProfileIdProvider);
  const path = appPath.profileIndex;
  // Writes the log's content to the file.
  await bridge.call('sql.close', path);
  const store = await killAndRestart(app, async () => {
    await writeFile(path, damage(await readFile(path)));
  });
  // The same id shows that the stored profile was indexed again, not replaced by a new one.
  expect(store.get(currentProfileIdProvider)).toBe(id);
  await expectOnlyOwnProfile(store);
  expect(await sync(store)).toBe('ok');
  await signOut(store);
  expect(await storedProfiles()).toEqual(noProfiles);
});

test('a start that cannot read the login in time keeps its profile for the next one', async () => {
  const { store } = await startPanelApp({ email: anna });
  await sync(store);
  stopModule(store);
  const reading = vi.spyOn(SecureItems, 'read').mockRejectedValue(new Error('Token storage timed out'));
  onTestFinished(() => reading.mockRestore());
  const signedOut = await startModule();
  expect(signedOut.get(ownerKeyProvider)).toBeNull();
  stopModule(signedOut);
  // Lifted before the third start, which has to read the token that the second could not.
  reading.mockRestore();
  const restarted = await startModule();
  expect(restarted.get(currentProfileIdProvider)).toBe(store.get(currentProfileIdProvider));
  await expectOnlyOwnProfile(restarted);
});

test("a profile that a sign-out could not remove goes with the next account's sync", async () => {
  const { store } = await startPanelApp({ email: anna });
  await sync(store);
  const id = store.get(currentProfileIdProvider);
  const failing = vi.spyOn(profilesDao, 'delete').mockRejectedValue(new Error('disk I/O error'));
  onTestFinished(() => failing.mockRestore());
  // The deletion throws before the index row is removed, so the id stays known for a later
  // attempt.
  await expect(store.get(subscriptionServiceProvider).cleanupSession()).rejects.toThrow(`IDs: [${id}]`);
  await signOut(store);
  failing.mockRestore();
  await signIn(store, 'boris@example.com');
  await sync(store);
  // Boris's account yields no profile here, so an empty result means that Anna's is gone.
  expect(await storedProfiles()).toEqual(noProfiles);
});

test("the user's own profile of the same name is never touched", async () => {
  const { store } = await startPanelApp();
  const mine = newProfile({ label: '我的套餐' });
  await store.set(Profiles.putProfile, mine);
  await signIn(store, anna);
  // Two syncs, because each write asks for the plain label again: the second must end at "(1)"
  // once more, not at "(2)" or in a third profile.
  await sync(store);
  await sync(store);
  expect((await profilesDao.all()).map(({ label }) => label)).toEqual(['我的套餐', '我的套餐(1)']);
  await signOut(store);
  expect(await profilesDao.all()).toMatchObject([{ id: mine.id }]);
});

/**
 * Keeps the archive in memory and writes it back before each restore, so one backup can be
 * restored repeatedly, under either strategy.
 */
async function backUp(store: Store) {
  const archive = await bridge.call('file.read', await store.get(backupActionProvider).backup());
  return async (restoreStrategy: 'override' | 'compatible') => {
    store.set(appSettingProvider, (setting) => ({ ...setting, restoreStrategy }));
    await bridge.call('file.write', appPath.backup, archive!);
    await store.get(backupActionProvider).restore('all');
  };
}

test('a restore that removes the subscription brings it back', async () => {
  const { store } = await startPanelApp();
  // Taken before the sign-in, so the archive lacks the subscription and an overriding restore
  // drops it. No sync is called afterwards: the module has to react by itself.
  const restore = await backUp(store);
  await signIn(store, anna);
  await sync(store);
  await restore('override');
  await vi.waitFor(() => expectOnlyOwnProfile(store));
});

test.each(['override', 'compatible'] as const)(
  "a restore (%s) does not bring back another account's subscription",
  async (strategy) => {
    const { panel, store } = await startPanelApp({ email: anna });
    await sync(store);
    const annasId = store.get(currentProfileIdProvider);
    const restore = await backUp(store);
    await signOut(store);
    await restore(strategy);
    // The restored profile has the synced mark but no index row since the sign-out, so it counts
    // among the `others`. Its removal follows the restore, hence the polling.
    await expect.poll(storedProfiles).toEqual(noProfiles);

    const [{ planId }, boris] = [panel.data.accounts[0]!, panel.data.accounts[1]!];
    // Gives Boris Anna's plan without an expiry, so that his sync stores a profile.
    Object.assign(boris, { planId, expiredAt: null });
    await signIn(store, boris.email);
    await sync(store);
    await restore(strategy);
    await vi.waitFor(() => expectOnlyOwnProfile(store));
    // Both accounts' profiles carry the same label, so the id is compared as well.
    expect(store.get(currentProfileIdProvider)).not.toBe(annasId);
  },
);
