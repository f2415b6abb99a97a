/*
 * Checks the article catalogue and single articles against a test panel. The first test lists the
 * catalogue and uses an id from it to open an article. The table then replaces the catalogue
 * response to show which shapes are accepted and which message each bad one gives.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('the catalogue lists all articles, and each can be opened', async () => {
  const { knowledge } = connected.sdk;
  const catalog = await knowledge.getCatalog();
  expect(catalog.map(({ category, title }) => [category, title])).toEqual([
    ['官方客户端', '安卓教程'],
    ['常见问题', '无法连接'],
  ]);
  expect(await knowledge.getArticle(catalog[0]!.id)).toMatchObject({
    body: connected.panel.data.articles[0]!.body,
  });
  // No article has this id, and the response without a data object becomes an error rather than an
  // empty article.
  await expect(knowledge.getArticle(9n)).rejects.toThrow('知识库详情响应缺少 data 字段');
});

/**
 * A valid entry as long as it is listed under the key A; the failing rows change one thing at a
 * time.
 */
const item = { id: 1, category: 'A', title: 't', updated_at: 0 };
test.each([
  [{ status: 'success', data: [] }, null],
  [{ status: 'success', data: { A: [item] } }, null],
  [{ status: 'fail', data: {} }, '获取轻量知识库目录失败'],
  [{ data: {} }, '获取轻量知识库目录失败'],
  [{ status: 'success', data: [1] }, '轻量知识库目录响应格式无效'],
  [{ status: 'success', data: { A: {} } }, '轻量知识库目录分类格式无效'],
  [{ status: 'success', data: { B: [item] } }, '轻量知识库目录条目格式无效'],
  [{ status: 'success', data: { A: [{ ...item, id: 0 }] } }, '轻量知识库目录条目格式无效'],
  [{ status: 'success', data: { A: [{ ...item, updated_at: 1.5 }] } }, '轻量知识库目录条目格式无效'],
])('a catalogue response of %j', async (json, failure) => {
  connected.panel.respond('/api/v1/user/knowledge/list', 200, json);
  const result = connected.sdk.knowledge.getCatalog();
  // A null `failure` means the response must be accepted.
  if (failure) await expect(result).rejects.toThrow(failure);
  else await result;
});
