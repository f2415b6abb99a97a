/** The tutorials: their catalogue and individual articles. */
import { int, int64, record, text, type Of } from '../../../values/record.ts';
import { ApiException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { endpoint } from './endpoint.ts';
import { snakeCase } from './fields.ts';

/**
 * No field has a default, so an entry that lacks one makes the whole catalogue fail.
 * `KnowledgeArticle` below fills gaps instead.
 */
export const KnowledgeItem = record(
  'KnowledgeItem',
  {
    id: int64,
    category: text,
    title: text,
    /** Seconds since 1970. */
    updatedAt: int,
  },
  snakeCase,
);
export type KnowledgeItem = Of<typeof KnowledgeItem>;

export const KnowledgeArticle = record(
  'KnowledgeArticle',
  {
    id: int64.or(0n),
    title: text.or(''),
    /** Unsanitized HTML. */
    body: text.or(''),
    updatedAt: int.or(0),
  },
  snakeCase,
);
export type KnowledgeArticle = Of<typeof KnowledgeArticle>;

export class KnowledgeApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** All articles without their bodies, category by category. */
  getCatalog(): Promise<readonly KnowledgeItem[]> {
    const request = this.#http.get('/api/v1/user/knowledge/list?language=zh-CN');
    // `endpoint` passes on the `ApiException`s thrown here as they are, so their messages get no
    // second prefix.
    return endpoint('获取轻量知识库目录失败: ', request, ({ status, data }) => {
      if (status !== 'success') throw new ApiException('获取轻量知识库目录失败');
      // An empty catalogue may arrive as a list instead of an object. This has to come before the
      // `isObject` check, which refuses lists.
      if (Array.isArray(data) && data.length === 0) return [];
      if (!isObject(data)) throw new ApiException('轻量知识库目录响应格式无效');
      // The keys are category names and the values their entries; flattening keeps the entries of
      // a category together.
      return Object.entries(data).flatMap(([category, items]) => {
        if (!Array.isArray(items)) throw new ApiException('轻量知识库目录分类格式无效');
        return items.map((item) => itemOf(item, category));
      });
    });
  }

  getArticle(id: bigint): Promise<KnowledgeArticle> {
    // A bigint in a template is written as plain digits, so large ids keep their full precision.
    const request = this.#http.get(`/api/v1/user/knowledge/fetch?id=${id}&language=zh-CN`);
    return endpoint('获取知识库详情失败: ', request, ({ data }) => {
      if (!isObject(data)) throw new ApiException('知识库详情响应缺少 data 字段');
      return KnowledgeArticle.read(data);
    });
  }
}

function itemOf(json: unknown, category: string): KnowledgeItem {
  const item = KnowledgeItem.read(json);
  // Tests the raw JSON as well as the parsed item, so an id sent as the string "1" is refused
  // however `int64` reads it. An `updated_at` of 0 is allowed, an id of 0 is not.
  const isValid = isObject(json) && isCount(json.id) && isCount(json.updated_at) && item.id > 0n;
  // The entry repeats its category, which must equal the key it is listed under.
  if (!isValid || item.category !== category) throw new ApiException('轻量知识库目录条目格式无效');
  return item;
}

/**
 * Accepts whole numbers from 0 up, as number or bigint. `Number.isInteger` is false for strings
 * and for 1.5.
 */
const isCount = (json: unknown) =>
  typeof json === 'bigint' ? json >= 0n : Number.isInteger(json) && Number(json) >= 0;
