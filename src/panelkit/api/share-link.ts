/** The download addresses to hand to friends. */
import { bool, record, text, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { endpoint, unwrap } from './endpoint.ts';
import { snakeCase } from './fields.ts';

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

  /** A panel without this setting has it switched off. */
  getShareLink(): Promise<ShareLinkModel> {
    return endpoint('获取分享地址失败: ', async () => {
      const { data } = await this.#http.get('/api/v1/guest/share/url');
      const link = unwrap(data, 'enabled');
      return isObject(link) ? ShareLinkModel.read(link) : ShareLinkModel();
    });
  }
}
