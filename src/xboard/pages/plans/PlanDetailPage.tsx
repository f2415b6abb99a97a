/** Buys or renews one plan: period, coupon, summary, submit. */
import ticketIcon from '@material-design-icons/svg/round/confirmation_number.svg?raw';
import cartIcon from '@material-design-icons/svg/round/shopping_cart_checkout.svg?raw';
import { useStore } from 'jotai';
import { useState } from 'react';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import type { CouponInfo, PlanItem, PricePlan } from '../../panel/models.ts';
import { formatYuan } from '../../util/format.ts';
import { useIsWideScreen } from '../../widgets/XbArea.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbCard, XbSectionCard, XbSelectableOption } from '../../widgets/XbCard.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbHtml } from '../../widgets/XbHtml.tsx';
import { XbIconBadge, XbKeyValueRow } from '../../widgets/XbListCard.tsx';
import { XbBottomActionBar, XbPrimaryButton } from '../../widgets/XbPrimaryButton.tsx';
import { XbFitText, XbTag } from '../../widgets/XbTag.tsx';
import { PendingOrderSection } from '../orders/PendingOrderSection.tsx';
import type { NewOrder } from '../orders/order-writes.ts';
import { usePlaceOrder } from '../orders/use-place-order.tsx';
import { CouponField, useCoupon } from './CouponField.tsx';
import { estimatedDiscount, periodLabels, periodOptions, priceFor, savingPercent } from './plans.ts';
import { askToSwitchPlan } from './SwitchPlanDialog.tsx';
import css from './PlanDetailPage.module.css';

/**
 * On a renewal the periods stand in the first column under the plan, otherwise in the second one
 * above the coupon. Without a price there is neither a coupon field nor a summary, and the button
 * gets no handler.
 */
export function PlanDetailPage({ plan, isRenew = false }: { plan: PlanItem; isRenew?: boolean }) {
  const isWide = useIsWideScreen();
  const { price, coupon, isSubmitting, select, submit } = usePurchase(plan, isRenew);
  // Shared by the bottom bar of the narrow layout and the button of the wide one, so both show the
  // same label and busy state.
  const button = {
    label: isRenew ? '确认续费' : '提交订单',
    icon: cartIcon,
    isBusy: isSubmitting,
    onPressed: submit,
  };
  const periods = (
    <XbSectionCard title={isRenew ? '选择续费时长' : '选择计费周期'}>
      <PeriodGrid plan={plan} selected={price} columns={isWide && isRenew ? 3 : 2} onSelected={select} />
    </XbSectionCard>
  );
  return (
    <XbBrandScaffold
      title={isRenew ? '续费当前套餐' : plan.name}
      maxWidth={isWide ? 1000 : undefined}
      bottomBar={!isWide && <XbBottomActionBar {...button} secondaryLabel="返回" />}
    >
      <XbScrollView>
        <PendingOrderSection />
        <div className={css.layout} data-wide={isWide || undefined}>
          <div className={css.column}>
            {isRenew ? <RenewCard plan={plan} /> : <DescriptionCard plan={plan} />}
            {isRenew && periods}
          </div>
          <div className={css.column}>
            {!isRenew && periods}
            {price && <CouponField coupon={coupon} isDisabled={isSubmitting} />}
            {price && <Summary price={price} coupon={coupon.applied ?? null} />}
            {isWide && <XbPrimaryButton {...button} />}
          </div>
        </div>
      </XbScrollView>
    </XbBrandScaffold>
  );
}

/** The order must be what the summary shows: nothing can be changed during a submit, which waits for a coupon check. */
function usePurchase(plan: PlanItem, isRenew: boolean) {
  const store = useStore();
  const route = useRoute();
  // Starts with the yearly price if there is one, else with the first period on offer. It is
  // undefined for a plan without periods, and every use below has to allow for that.
  const [price, setPrice] = useState(priceFor(plan, 'yearly') ?? periodOptions(plan).at(0));
  const coupon = useCoupon(plan.id, price?.period);
  const { isSubmitting, placeOrder } = usePlaceOrder();

  function select(option: PricePlan) {
    // Tapping the selected period again must not get as far as drop(), which would throw away a
    // coupon that is still valid for it.
    if (isSubmitting || option.period === price?.period) return;
    setPrice(option);
    // The coupon was checked for the former period. This also discards a check in flight, whose
    // answer would otherwise be shown beside the new price.
    coupon.drop();
  }

  // Builds the order, or returns null if none is to be placed. The coupon comes first, so the user
  // is not asked about switching plans for an order that its coupon check stops anyway.
  async function prepare({ period }: PricePlan): Promise<NewOrder | null> {
    // Uses the returned result and not coupon.applied, because this function belongs to the render
    // in which the button was pressed and does not see state that is set during the wait.
    const { applied, error } = await coupon.settled();
    // The user may have left during the wait of up to ten seconds. Nothing is shown or ordered
    // then.
    if (!route?.isOpen) return null;
    if (error) XbCenterToast.showBrief(`提交订单失败：${error}`);
    // A renewal keeps the plan, so it skips the question. For a new purchase anything but consent
    // ends here.
    if (error || (!isRenew && !(await askToSwitchPlan(store, route, plan)))) return null;
    // The code comes from the accepted coupon and not from the text field, which may hold
    // something typed later.
    return { planId: plan.id, period, couponCode: applied?.code };
  }

  // The price is bound into submit when it is rendered, so the order gets the period that the
  // summary showed at the tap. Without a price, submit is undefined, which disables the button.
  return {
    price,
    coupon,
    isSubmitting,
    select,
    submit: price && (() => placeOrder(() => prepare(price))),
  };
}

function RenewCard({ plan }: { plan: PlanItem }) {
  return (
    <XbCard className={css.renew}>
      <XbIconBadge icon={ticketIcon} size={42} radius={16} iconSize={21} />
      <div>
        <h2>
          {plan.name} · {plan.transferEnableGb} GB
        </h2>
        <p className={css.note}>续费不改变套餐内容，仅延长有效期</p>
      </div>
    </XbCard>
  );
}

function DescriptionCard({ plan }: { plan: PlanItem }) {
  return (
    <XbCard className={css.description}>
      <div className={css.heading}>
        <h2>{plan.name}</h2>
        <XbTag text={`${plan.transferEnableGb} GB`} />
      </div>
      {plan.description && <XbHtml html={plan.description} />}
    </XbCard>
  );
}

interface PeriodGridProps {
  plan: PlanItem;
  selected: PricePlan | undefined;
  columns: number;
  onSelected: (option: PricePlan) => void;
}

/**
 * Shows the periods in the order that periodOptions gives. The selection is compared by period and
 * not by object, so it does not depend on getting the same price objects again.
 */
function PeriodGrid({ plan, selected, columns, onSelected }: PeriodGridProps) {
  const options = periodOptions(plan);
  if (options.length === 0) return <p>该套餐暂无可购买的周期</p>;
  return (
    <div className={css.periods} style={{ '--columns': columns }}>
      {options.map((option) => {
        // Null means that there is no saving to advertise. With 10 a month, a year for 96 instead
        // of 120 gets a badge of 20 %.
        const saving = savingPercent(plan, option);
        return (
          <XbSelectableOption
            key={option.period}
            isSelected={option.period === selected?.period}
            badge={saving === null ? undefined : `省 ${saving}%`}
            onPressed={() => onSelected(option)}
          >
            <span className={css.period}>{periodLabels[option.period]}</span>
            <span className={css.price}>
              <XbFitText align="center">{formatYuan(option.amountYuan)}</XbFitText>
            </span>
          </XbSelectableOption>
        );
      })}
    </div>
  );
}

/**
 * Works out the amounts locally, so with a coupon they are marked as an estimate. For a price of
 * 99 and a coupon of half off, the rows read 99.00, -49.50 and 49.50.
 */
function Summary({ price, coupon }: { price: PricePlan; coupon: CouponInfo | null }) {
  const discount = estimatedDiscount(price, coupon);
  return (
    <XbSectionCard title="订单摘要">
      <XbKeyValueRow label="小计" value={formatYuan(price.amountYuan)} />
      {coupon && (
        <XbKeyValueRow
          label="优惠（预估）"
          value={`-${formatYuan(discount)}`}
          valueColor="var(--xb-primary-text)"
        />
      )}
      <div className={css.total}>
        <XbKeyValueRow label="总计" value={formatYuan(price.amountYuan - discount)} isEmphasized />
      </div>
      {coupon && <p className={css.note}>* 最终金额以提交订单后为准</p>}
    </XbSectionCard>
  );
}
