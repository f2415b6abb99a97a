/*
 * Checks parseTransferAmount at its limits: with ¥12.34, an excess of 0.001 is within the
 * tolerance and 0.002 is not; 0.004 rounds to zero cents.
 */
import { expect, test } from 'vitest';
import { parseTransferAmount } from './transfer-amount.ts';

const invalid = { error: '请输入有效的划转金额' };

test.each([
  [' 5 ', { yuan: 5 }],
  ['.5', { yuan: 0.5 }],
  ['12.341', { yuan: 12.341 }],
  ['12.342', { error: '划转金额不能超过佣金余额' }],
  ...['', '0', '-1', '0.004', '5,00', '0x1', '1e1', 'abc'].map((text) => [text, invalid] as const),
] as const)('"%s" with a balance of 12.34', (text, expected) => {
  expect(parseTransferAmount(text, 12.34)).toEqual(expected);
});
