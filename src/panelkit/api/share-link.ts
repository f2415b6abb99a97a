/** The download URLs to share with friends. */
import { bool, record, text, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { endpoint, unwrap } from './endpoint.ts';
import { snakeCase } from './fields.ts';

/**
 * Each field has a default, so calling the model without arguments gives a disabled link with
 * empty URLs. A default does not excuse a wrong type: `enabled: 1` fails.
 */
export const ShareLinkModel = record(
  'ShareLinkModel',
  { enabled: bool.or(false), primaryUrl: text.or(''), backupUrl: text.or('') },
  snakeCase,
);
export type ShareLinkModel = Of<typeof ShareLinkModel>;

export class ShareLinkApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** If the panel lacks this setting, sharing is disabled. */
  getShareLink(): Promise<ShareLinkModel> {
    return endpoint('获取分享地址失败: ', this.#http.get('/api/v1/guest/share/url'), ({ data }) => {
      // The key tells `unwrap` whether `data` is the settings object itself or holds it one level
      // deeper.
      const link = unwrap(data, 'enabled');
      return isObject(link) ? ShareLinkModel.read(link) : ShareLinkModel();
    });
  }
}
