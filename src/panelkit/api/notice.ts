/** The panel's announcements. */
import { int, int64, list, record, text, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { endpoint, pageItems } from './endpoint.ts';
import { flag, snakeCase } from './fields.ts';

/**
 * A default stands in for a missing field, not for a malformed one: `tags: ['a', 1]` fails, and
 * with it the whole list.
 */
export const NoticeModel = record(
  'NoticeModel',
  {
    id: int64,
    title: text,
    content: text,
    show: flag.or(false),
    imgUrl: text.or(null),
    tags: list(text).or(null),
    /** Seconds since 1970; 0 when unknown. */
    createdAt: int.or(0),
    updatedAt: int.or(0),
  },
  snakeCase,
);
export type NoticeModel = Of<typeof NoticeModel>;

export class NoticeApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  getNotices(page: number): Promise<readonly NoticeModel[]> {
    const request = this.#http.get(`/api/v1/user/notice/fetch?current=${page}`);
    // `pageItems` accepts a bare list or one inside `data`, and gives an empty list for null or
    // text. A total sent along with the page is dropped.
    return endpoint('获取公告列表失败: ', request, ({ data }) => list(NoticeModel).read(pageItems(data)));
  }
}
