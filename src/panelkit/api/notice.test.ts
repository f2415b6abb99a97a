/*
 * Checks how notices are fetched and read from a test panel. The first test covers the fields and
 * the page sent in the query. The table covers the shapes a list may arrive in and the ones that
 * fail.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('notices come with their flag, tags and times', async () => {
  const notices = await connected.sdk.notice.getNotices(1);
  expect(notices).toMatchObject([
    { id: 1n, title: '欢迎', show: true, tags: ['公告'] },
    { id: 2n, show: false, tags: null },
  ]);
  expect(connected.panel.requests.at(-1)?.query).toBe('?current=1');
});

/**
 * Holds only the fields without a default, so the rows that use it also test the defaults.
 */
const notice = { id: 1, title: 't', content: 'c' };
// A number is the expected count of notices, a string the expected error.
test.each([
  [[notice], 1],
  [{ data: [notice], total: 3 }, 1],
  [{ total: 3 }, 0],
  [null, 0],
  ['none', 0],
  [{ data: {} }, '获取公告列表失败: expected a list'],
  [[{ ...notice, tags: ['a', 1] }], '获取公告列表失败: tags: expected a string'],
])('a response of %j', async (data, expected) => {
  connected.panel.respond('/api/v1/user/notice/fetch', 200, { status: 'success', data });
  const result = connected.sdk.notice.getNotices(1);
  if (typeof expected === 'string') await expect(result).rejects.toThrow(expected);
  else expect(await result).toHaveLength(expected);
});
