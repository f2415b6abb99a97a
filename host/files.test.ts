/*
 * Calls the file and SQL services through the bridge and compares the results with what is on
 * disk. One host serves nearly all tests and its home folder keeps what they leave, so they use
 * different file names.
 */
import { mkdir, readdir, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { connectHost, startHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

test('a file is written with its folders, read whole or in part, moved, copied and deleted', async () => {
  await bridge.call('file.write', 'a/b/text', 'héllo');
  expect(await bridge.call('file.readText', `${host.facts.home}/a/b/text`)).toBe('héllo');
  await bridge.call('file.append', 'a/b/text', new Uint8Array([33]));
  // 'é' takes two bytes, so offset 3 is the first 'l'. Only four of the ten requested bytes exist
  // after the append, and the result is shortened to them.
  expect(await bridge.call('file.read', 'a/b/text', 3, 10)).toEqual(new TextEncoder().encode('llo!'));
  expect(await bridge.call('file.copy', 'a', 'c')).toBe(true);
  expect(await bridge.call('file.move', 'a/b/text', 'c/moved')).toBe(true);
  // `b` came with the copy of `a`, and `moved` from the later move.
  expect(await bridge.call('file.list', 'c')).toEqual(['b', 'moved']);
  expect(await bridge.call('file.stat', 'c/moved')).toMatchObject({ size: 7, isFolder: false });
  await bridge.call('file.delete', 'c');
  expect(await bridge.call('file.list', 'c')).toEqual([]);
});

test('a missing file reads as null, and reading or copying it creates nothing', async () => {
  expect(await bridge.call('file.read', 'none/x')).toBeNull();
  expect(await bridge.call('file.stat', 'none/x')).toBeNull();
  expect(await bridge.call('file.copy', 'none/x', 'y')).toBe(false);
  await bridge.call('file.delete', 'none/x');
  expect(await bridge.call('file.stat', 'y')).toBeNull();
});

test('the last of many concurrent writes wins, and no temporary file is left', async () => {
  // Contents differ in every character pattern and partly in length, 1000 or 2000 characters, so a
  // mixture of two writes would be noticed as well.
  const contents = Array.from({ length: 60 }, (_, i) => String(i).repeat(1000));
  await Promise.all(contents.map((content) => bridge.call('file.write', 'many/file', content)));
  expect(await bridge.call('file.readText', 'many/file')).toBe(contents.at(-1));
  // Reads the folder directly, because `file.list` hides temporary files.
  expect(await readdir(join(host.facts.home, 'many'))).toEqual(['file']);
});

test.skipIf(process.platform === 'win32')(
  'a data folder that others could read becomes private',
  async () => {
    const folder = join(host.folder, 'second');
    await mkdir(folder, { mode: 0o755 });
    await (await startHost({ folder })).kill();
    // The mask removes the file type bits from the mode and leaves the permissions.
    expect((await stat(folder)).mode & 0o777).toBe(0o700);
  },
);

describe('paths that leave the home folder are rejected', () => {
  beforeAll(async () => {
    await mkdir(join(host.folder, 'outside'), { recursive: true });
    await writeFile(join(host.folder, 'outside/secret'), 'secret');
    await bridge.call('file.write', 'inside', '');
    // Link targets are relative to the home folder, which contains the links. `link` leads to an
    // existing folder, whereas `dangling` leads to nothing yet, so a write that followed it would
    // create a file outside.
    await symlink('../outside', join(host.facts.home, 'link'));
    await symlink('../outside/new', join(host.facts.home, 'dangling'));
  });
  // The cases cover plain parent steps, a sibling whose name merely begins with 'home', an
  // absolute path, links with existing and missing targets, and a path that leaves only after
  // entering a folder.
  test.each([
    '../outside/secret',
    '../home-sibling/file',
    join(tmpdir(), 'outside-of-lumvane'),
    'link/secret',
    'link/new/file',
    'dangling',
    'a/../../outside/secret',
  ])('%s', async (path) => {
    const forbidden = { code: 'forbidden' };
    await expect(bridge.call('file.readText', path)).rejects.toMatchObject(forbidden);
    await expect(bridge.call('file.write', path, 'x')).rejects.toMatchObject(forbidden);
    await expect(bridge.call('file.delete', path)).rejects.toMatchObject(forbidden);
    await expect(bridge.call('file.copyBundled', path)).rejects.toMatchObject(forbidden);
    await expect(bridge.call('sql.run', path, [])).rejects.toMatchObject(forbidden);
    for (const call of ['file.copy', 'file.move', 'sql.copy'] as const) {
      await expect(bridge.call(call, path, 'target')).rejects.toMatchObject(forbidden);
      // `inside` exists, so the refusal must come from the destination and not from a missing
      // source.
      await expect(bridge.call(call, 'inside', path)).rejects.toMatchObject(forbidden);
    }
  });
  test('deleting the home folder itself', async () => {
    await expect(bridge.call('file.delete', '.')).rejects.toMatchObject({ code: 'forbidden' });
  });
});
