/** The plans on sale, as cards. */
import { useSetAtom } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { htmlToPlainText } from '../../html/rich-text.ts';
import { pendingOrderProvider } from '../../panel/account-data.ts';
import type { PlanItem } from '../../panel/models.ts';
import { formatYuan } from '../../util/format.ts';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { pushXbPage, XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbCard, XbCardGrid, XbGroupLabel } from '../../widgets/XbCard.tsx';
import { PendingOrderSection } from '../orders/PendingOrderSection.tsx';
import { PlanDetailPage } from './PlanDetailPage.tsx';
import { periodLabels, periodOptions, plansProvider } from './plans.ts';
import css from './PlanListPage.module.css';

/**
 * The function inside XbLoadedView gets the loaded plans. If there are none, the notice stands
 * alone, without the section for a pending order.
 */
export function PlanListPage() {
  return (
    <XbBrandScaffold title="购买 / 更改套餐" maxWidth={1000}>
      <XbLoadedView source={plansProvider} errorFallback="加载套餐失败" skeleton="list" hasReloadBanner>
        {(plans) =>
          plans.length === 0 ? (
            <p className={css.empty}>暂无可购买套餐</p>
          ) : (
            <XbScrollView>
              <PendingOrderSection />
              <XbGroupLabel text="选择套餐" />
              <XbCardGrid>
                {plans.map((plan) => (
                  <PlanCard key={plan.id} plan={plan} />
                ))}
              </XbCardGrid>
            </XbScrollView>
          )
        }
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

/**
 * Shows the first period on offer as the price. A plan without periods gets a card without a
 * price, which can still be opened.
 */
function PlanCard({ plan }: { plan: PlanItem }) {
  const navigator = useNavigator();
  const reloadPendingOrder = useSetAtom(pendingOrderProvider);
  const [price] = periodOptions(plan);
  function open() {
    // Loaded with the plans, it may be out of date by now.
    void reloadPendingOrder();
    // Neither the reload above nor the page is awaited: the page opens at once, and its
    // PendingOrderSection can show the fresh result when it arrives.
    void pushXbPage(navigator, <PlanDetailPage plan={plan} />);
  }
  return (
    <XbCard className={css.card} onPressed={open}>
      <div className={css.texts}>
        <div className={css.name}>{plan.name}</div>
        {cardLines(plan).map((line, index) => (
          <div key={index} className={css.line}>
            {line}
          </div>
        ))}
      </div>
      {price && (
        <div className={css.price}>
          <strong>{formatYuan(price.amountYuan)}</strong> /{periodLabels[price.period]}
        </div>
      )}
    </XbCard>
  );
}

/**
 * Gives the traffic and up to three lines of the description. Blank lines are removed before the
 * cut, so they take no place: "A", "", " B ", "C", "D" under 100 GB becomes "100 GB", "A", "B",
 * "C". Without a description only the traffic is left.
 */
function cardLines({ transferEnableGb, description }: PlanItem): string[] {
  const lines = htmlToPlainText(description ?? '').split('\n');
  return [`${transferEnableGb} GB`, ...lines.map((line) => line.trim()).filter(Boolean)].slice(0, 4);
}
