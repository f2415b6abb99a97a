/*
 * Checks the retry decision and its delay without a server or a clock: `random` is passed in, so
 * both ends of the jitter are hit exactly.
 */
import { expect, test } from 'vitest';
import { HttpFailure } from '../../common/http/http.ts';
import { isPublicPath } from './authorization.ts';
import { waitBeforeRetry } from './retry.ts';

test('the backoff grows, has jitter, and stops after two retries', () => {
  const pauses = (random: number) =>
    [0, 1, 2].map((made) => waitBeforeRetry({ status: 503 }, 'always', made, random));
  // 500 - 200 = 300 and 1000 - 200 = 800. With 0.9999 the jitter is floor(400.9599) - 200 = 200,
  // which gives 700 and 1200.
  expect(pauses(0)).toEqual([300, 800, null]);
  expect(pauses(0.9999)).toEqual([700, 1200, null]);
});

test.each([
  [{ status: 500 }, 'always'],
  [{ status: 429 }, ''],
  [new HttpFailure('unreachable', ''), 'always unsent'],
  [new HttpFailure('connect-timeout', ''), 'always unsent'],
  [new HttpFailure('idle-timeout', ''), 'always'],
  [new HttpFailure('total-timeout', ''), ''],
  [new HttpFailure('lost', ''), 'always'],
  [new HttpFailure('bad-certificate', ''), ''],
  [new HttpFailure('cancelled', ''), ''],
])('%o is retried with: %s', (outcome, expected) => {
  const kinds = ['always', 'unsent', 'never'] as const;
  // Joins the modes that allow a retry. An empty string means that none does.
  expect(kinds.filter((repeat) => waitBeforeRetry(outcome, repeat, 0) !== null).join(' ')).toBe(expected);
});

test('only the public paths skip authorization', () => {
  const config = '/api/v1/guest/comm/config';
  const paths = [`${config}?a=1`, '/api/v1/guest/share/url/x', `${config}s`, '/api/v1/user/info'];
  expect(paths.map(isPublicPath)).toEqual([true, true, false, false]);
});
