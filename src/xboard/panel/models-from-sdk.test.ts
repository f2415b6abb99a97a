/*
 * Reads panel JSON with the SDK's models and checks what the converters make of it, mainly for
 * missing, unknown and zero values.
 */
import { expect, test } from 'vitest';
import { InviteInfoModel } from '../../panelkit/api/invite.ts';
import { OrderModel } from '../../panelkit/api/order.ts';
import { PlanModel } from '../../panelkit/api/plan.ts';
import { UserModel } from '../../panelkit/api/user.ts';
import { inviteInfoOf, orderSummaryOf, planItemOf } from './models-from-sdk.ts';

// Status 7 and the period "weekly" are unknown and become the defaults, as missing fields do. 1999
// cents become 19.99 yuan.
test.each([
  [{}, { tradeNo: '', period: 'monthly', status: 'pending', totalAmountYuan: 0, createdAt: { us: 0 } }],
  [
    { status: 7, period: 'weekly' },
    { status: 'pending', period: 'monthly' },
  ],
  [
    { status: 4, period: 'reset_price', total_amount: 1999 },
    { status: 'discounted', period: 'resetTraffic', totalAmountYuan: 19.99 },
  ],
])('the order %j', (json, summary) => {
  expect(orderSummaryOf(OrderModel.read(json))).toMatchObject(summary);
});

test('a plan offers only the periods that have a price', () => {
  const prices = { onetime_price: 9900, year_price: 0, quarter_price: -1, month_price: 1500 };
  const plan = planItemOf(
    PlanModel.read({ id: 1, group_id: 1, name: 'a', transfer_enable: 100.7, ...prices }),
  );
  expect(plan.transferEnableGb).toBe(100);
  // The prices 0 and -1 are left out. The order is that of `PlanPeriod.names`, not that of the
  // JSON, where the one-time price comes first.
  expect(plan.prices).toEqual([
    { period: 'monthly', amountYuan: 15 },
    { period: 'onetime', amountYuan: 99 },
  ]);
});

// The statistics are read by position: users, total cents, pending cents, rate. The first code
// with a true status wins, otherwise the first code of all.
test.each([
  [
    [false, true],
    [3, 500, 250, 20],
    { inviteCode: '1', pendingCommissionYuan: 2.5, commissionRatePercent: 20 },
  ],
  [[false, false], [3, 500], { inviteCode: '0', totalCommissionYuan: 5, pendingCommissionYuan: 0 }],
  [[], [], { inviteCode: null, registeredUsers: 0, balanceYuan: 10.5, commissionBalanceYuan: 2 }],
])('invite codes with the statuses %j and the statistics %j', (statuses, stat, info) => {
  // Each code is its own index as text, so the expected "1" means the second entry.
  const codes = statuses.map((status, i) => ({
    code: `${i}`,
    status,
    user_id: 1,
    pv: 0,
    created_at: 0,
    updated_at: 0,
  }));
  const user = UserModel.read({ email: 'a', uuid: 'b', balance: 1050, commission_balance: 200 });
  expect(inviteInfoOf(InviteInfoModel.read({ codes, stat }), user)).toMatchObject(info);
});
