/** Downloaded icons: cached on disk, refetched when stale, recorded as recently used. */
import { atom, type Getter } from 'jotai';
import { atomFamily } from 'jotai-family';
import { bridge } from '../../bridge/client.ts';
import { commonPrint } from '../common/app-log.ts';
import { appPath } from '../common/app-path.ts';
import { holder } from '../common/atoms.ts';
import { isUrl } from '../common/http/url.ts';
import { md5Hex } from '../common/md5.ts';
import { iconRecordsDao } from '../database/icon-records-dao.ts';
import { imageAddress } from '../native/image-file.ts';
import { httpProvider } from './http-access.ts';

const lifetime = 7 * 24 * 60 * 60 * 1000;

/** Keyed by icon URL. Holds a data URL for an `<img>`, or null until it is loaded. */
export const iconImageProvider = atomFamily((url: string) => {
  const image = holder<string | null>(null);
  const icon = atom(
    (get) => get(image),
    async (get, set) => {
      const path = `${appPath.icons}/${md5Hex(url)}`;
      const stored = await bridge.call('file.stat', path);
      if (stored) set(image, await imageAddress(path, url.endsWith('.svg')));
      if (stored && stored.modified + lifetime > Date.now()) return;
      await download(get, url, path);
      set(image, await imageAddress(path, url.endsWith('.svg')));
      if (!stored) await record(url);
    },
  );
  icon.onMount = (load) => {
    if (!isUrl(url)) return;
    load().catch((error: unknown) => commonPrint.log(`No icon from ${url}: ${String(error)}`, 'warning'));
  };
  return icon;
});

async function download(get: Getter, url: string, path: string): Promise<void> {
  const { bytes } = await get(httpProvider).file(url);
  await bridge.call('file.write', path, bytes);
}

async function record(url: string): Promise<void> {
  if (await iconRecordsDao.has(url)) return;
  commonPrint.log(`The icon has been recorded: ${url}`);
  await iconRecordsDao.touchIcon(url);
}
