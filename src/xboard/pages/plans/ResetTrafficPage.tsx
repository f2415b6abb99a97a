/** Sells the package that resets the used traffic of the plan in use. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import cartIcon from '@material-design-icons/svg/round/shopping_cart_checkout.svg?raw';
import { useAtomValue } from 'jotai';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { formatYuan } from '../../util/format.ts';
import { useIsWideScreen } from '../../widgets/XbArea.tsx';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbCard, XbInfoCard } from '../../widgets/XbCard.tsx';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';
import { XbBottomActionBar, XbPrimaryButton } from '../../widgets/XbPrimaryButton.tsx';
import { PendingOrderSection } from '../orders/PendingOrderSection.tsx';
import { usePlaceOrder } from '../orders/use-place-order.tsx';
import { plansProvider, priceFor } from './plans.ts';
import css from './ResetTrafficPage.module.css';

/**
 * Reads the plans twice: the hook below finds the price for the button and the offer, while
 * XbLoadedView handles loading, failure and retry. The bottom bar lies outside that view, so it
 * needs its own test for a price.
 */
export function ResetTrafficPage({ planId, planName }: { planId: bigint; planName: string | null }) {
  const isWide = useIsWideScreen();
  // Undefined until the plans are there, and also if the plan is not among those on sale.
  const plan = useAtomValue(plansProvider).value?.find(({ id }) => id === planId);
  // A price exists only if the plan was found, which is why the offer below can read the plan's
  // fields without another test.
  const price = plan && priceFor(plan, 'resetTraffic');
  const { isSubmitting, placeOrder } = usePlaceOrder();
  // There is nothing to prepare: no coupon applies, and since the plan in use stays,
  // askToSwitchPlan is not needed. The order carries the planId that was passed in.
  const submit = () => placeOrder(async () => ({ planId, period: 'resetTraffic' }));
  const button = { label: '提交订单', icon: cartIcon, isBusy: isSubmitting, onPressed: submit };
  return (
    <XbBrandScaffold
      title="购买流量重置包"
      maxWidth={isWide ? 560 : undefined}
      bottomBar={price && !isWide && <XbBottomActionBar {...button} />}
    >
      <XbLoadedView source={plansProvider} errorFallback="加载失败" hasReloadBanner>
        {() =>
          price ? (
            <XbScrollView>
              <PendingOrderSection />
              <div className={css.column}>
                <Offer
                  name={planName ?? plan.name}
                  gigabytes={plan.transferEnableGb}
                  amountYuan={price.amountYuan}
                />
                {isWide && <XbPrimaryButton {...button} />}
              </div>
            </XbScrollView>
          ) : (
            <NotOnSale />
          )
        }
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

/**
 * The name is the one passed to the page, or that of the plan on sale if that is null. The traffic
 * and the amount come from the plan on sale.
 */
function Offer({ name, gigabytes, amountYuan }: { name: string; gigabytes: number; amountYuan: number }) {
  return (
    <>
      <XbInfoCard
        icon={refreshIcon}
        text={`购买后立即重置当前套餐「${name}」的已用流量，恢复至 ${gigabytes} GB（套餐到期时间不变）。`}
      />
      <XbCard className={css.offer}>
        <div>
          <h2>流量重置包</h2>
          <p>一次性恢复 {gigabytes} GB 流量</p>
        </div>
        <strong>{formatYuan(amountYuan)}</strong>
      </XbCard>
    </>
  );
}

/**
 * Stands for two cases: the plan is no longer on sale, or it is but has no price for a reset.
 */
function NotOnSale() {
  const route = useRoute();
  return (
    <XbEmptyState
      icon={infoIcon}
      title="当前套餐不支持单独购买流量重置包"
      message="你可以前往「购买套餐」续费或升级套餐以恢复流量。"
      action={{ label: '返回', onPressed: () => route?.close() }}
    />
  );
}
