/** The newest build of the app and its download URLs, best first. */
import { bool, int, list, record, text, type Of } from '../../../values/record.ts';
import { isUrl } from '../../common/http/url.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { endpoint, unwrap } from './endpoint.ts';
import { snakeCase } from './fields.ts';

const AppDownload = record('AppDownload', { url: text.or(''), region: text.or('unknown') }, snakeCase);

export const AppUpdateModel = record(
  'AppUpdateModel',
  {
    versionCode: int.or(0),
    versionName: text.or(''),
    region: text.or('unknown'),
    downloads: list(AppDownload).or([]),
    /** SHA-256 of the package, in hex. */
    sha256: text.or(''),
    changelog: text.or(''),
    force: bool.or(false),
  },
  snakeCase,
);
export type AppUpdateModel = Of<typeof AppUpdateModel>;

export class AppVersionApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** The caller decides whether the result is newer than the running build. */
  checkUpdate(platform: string, abi: string, versionCode: number): Promise<AppUpdateModel | null> {
    const query = new URLSearchParams({ platform, abi, current: String(versionCode) });
    const request = this.#http.get(`/api/v1/guest/app/version?${query}`);
    return endpoint('获取版本更新失败: ', request, ({ data }) => {
      const version = unwrap(data, 'version_code');
      return isObject(version) ? AppUpdateModel.read(version) : null;
    });
  }
}

/** `isUrl` also accepts ftp, and ignores tabs and line breaks inside the host. */
const plainHost = /^https?:\/\/[^\s/?#]+([/?#]|$)/i;

/** The valid URLs, those in the user's region first. */
export function downloadCandidates({ region, downloads }: AppUpdateModel): string[] {
  const usable = downloads
    .map((download) => ({ ...download, url: download.url.trim() }))
    .filter(({ url }) => isUrl(url) && plainHost.test(url));
  const isNear = (download: { region: string }) =>
    (region === 'cn' || region === 'overseas') && download.region === region;
  return [...usable.filter(isNear), ...usable.filter((each) => !isNear(each))].map(({ url }) => url);
}

/** Returns whether one of the URLs could be opened. */
export async function openFirstDownload(
  update: AppUpdateModel,
  open: (url: string) => Promise<boolean>,
): Promise<boolean> {
  for (const url of downloadCandidates(update)) {
    try {
      if (await open(url)) return true;
    } catch {
      // Try the next URL.
    }
  }
  return false;
}
