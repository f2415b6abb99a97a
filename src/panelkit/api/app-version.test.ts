/*
 * Checks the update request and how its response is read, then the order in which download URLs
 * are chosen and tried. The last two tests share one `update` and send no requests.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { AppUpdateModel, downloadCandidates, openFirstDownload } from './app-version.ts';

const connected = connectPanel();

test('the update check sends platform, ABI and current version', async () => {
  const { panel, sdk } = connected;
  panel.data.version = { version_code: 40, region: 'cn' };
  expect(await sdk.appVersion.checkUpdate('android', 'arm64-v8a', 32)).toMatchObject({
    versionCode: 40,
    region: 'cn',
    force: false,
  });
  expect(panel.requests[0]?.query).toBe('?platform=android&abi=arm64-v8a&current=32');
  panel.data.version = null;
  expect(await sdk.appVersion.checkUpdate('android', 'arm64-v8a', 32)).toBeNull();
  // The version may be nested in a further `data` object, and a fractional code loses its
  // fraction: 41.7 becomes 41.
  panel.data.version = { data: { version_code: 41.7 } };
  expect(await sdk.appVersion.checkUpdate('android', 'arm64-v8a', 32)).toMatchObject({ versionCode: 41 });
});

/**
 * Three of the six survive: the first once trimmed, and the last two. The others fail for their
 * ftp scheme, a missing host and a tab inside the host.
 */
const update = AppUpdateModel.read({
  region: 'cn',
  downloads: [
    { url: ' https://far.example/a ', region: 'overseas' },
    { url: 'ftp://near.example/a', region: 'cn' },
    { url: 'https:///a', region: 'cn' },
    { url: 'https://ne\tar.example/a', region: 'cn' },
    { url: 'https://near.example/a', region: 'cn' },
    { url: 'https://near.example/b', region: 'cn' },
  ],
});

test('downloads in the user’s region come first, and invalid URLs are dropped', () => {
  const near = ['https://near.example/a', 'https://near.example/b'];
  expect(downloadCandidates(update)).toEqual([...near, 'https://far.example/a']);
  // With an unknown region no download counts as near, so the listed order stays.
  expect(downloadCandidates({ ...update, region: 'unknown' })).toEqual(['https://far.example/a', ...near]);
});

test('the next URL is tried when one cannot be opened', async () => {
  const tried: string[] = [];
  const open = async (url: string) => {
    tried.push(url);
    // The first URL throws, the second returns false and the third opens, so both kinds of failure
    // must lead on to the next.
    if (tried.length === 1) throw new Error('no browser');
    return tried.length === 3;
  };
  expect(await openFirstDownload(update, open)).toBe(true);
  expect(tried).toHaveLength(3);
  expect(await openFirstDownload(AppUpdateModel(), open)).toBe(false);
});
