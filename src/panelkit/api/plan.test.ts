/*
 * Checks that plan prices are converted between hundredths on the wire and currency units in the
 * SDK, and that a list with an invalid plan is rejected. It also ties the keys of the billing
 * periods to the price fields of the plan.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { PlanPeriod, planPeriodKeys } from './plan-period.ts';
import { PlanModel } from './plan.ts';

const connected = connectPanel('anna@example.com');

test('plan prices are in currency units, and null for periods that are not on sale', async () => {
  const [standard, endless] = await connected.sdk.plan.getPlans();
  expect(standard).toMatchObject({
    id: 1n,
    transferEnable: 100,
    monthPrice: 15,
    halfYearPrice: null,
    sell: true,
  });
  expect(endless).toMatchObject({ onetimePrice: 99, monthPrice: null });
});

/**
 * Holds just the four fields that have no default, so a test can add the one it is about.
 */
const plan = { id: 1, group_id: 1, transfer_enable: 1, name: 'n' };

test('a price may be a string, and is written back in cents', () => {
  // For example, ' 1.5e3 ' is 1500 hundredths and so 15. Text without a number, and a boolean,
  // read as null, the same as a period not on sale.
  for (const [sent, price] of [
    ['1500', 15],
    [' 1.5e3 ', 15],
    ['', null],
    ['abc', null],
    [true, null],
    [1234, 12.34],
  ])
    expect(PlanModel.read({ ...plan, month_price: sent }).monthPrice).toBe(price);
  const written = PlanModel.write(PlanModel.read({ ...plan, month_price: 1234, show: 1 }));
  expect(written).toMatchObject({ month_price: 1234, year_price: null, show: 1, sell: 1, renew: 0 });
});

test('one invalid plan fails the whole list', async () => {
  const { panel, sdk } = connected;
  const path = '/api/v1/user/plan/fetch';
  panel.respond(path, 200, { status: 'success', data: [plan, { ...plan, name: null }] });
  await expect(sdk.plan.getPlans()).rejects.toThrow('获取套餐列表失败: name: expected a string');
  panel.respond(path, 200, { status: 'success', data: null });
  expect(await sdk.plan.getPlans()).toEqual([]);
});

test('each period has the key of its price', () => {
  expect(PlanPeriod.wire.halfYearly).toBe('half_year_price');
  // The plan has no prices, yet each key must appear, because a null price is still written.
  for (const key of planPeriodKeys) expect(PlanModel.write(PlanModel.read(plan))).toHaveProperty(key);
});
