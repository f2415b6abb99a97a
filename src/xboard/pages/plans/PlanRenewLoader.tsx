/** Finds the plan in use among those on sale and offers to renew it. If it is no longer sold, shows the others. */
import { useAtomValue } from 'jotai';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { XbBrandScaffold } from '../../widgets/XbBrandScaffold.tsx';
import { PlanDetailPage } from './PlanDetailPage.tsx';
import { PlanListPage } from './PlanListPage.tsx';
import { plansProvider } from './plans.ts';

export function PlanRenewLoader({ planId }: { planId: bigint }) {
  const plans = useAtomValue(plansProvider).value;
  const plan = plans?.find(({ id }) => id === planId);
  if (plans) return plan ? <PlanDetailPage plan={plan} isRenew /> : <PlanListPage />;
  return (
    <XbBrandScaffold title="续费当前套餐">
      <XbLoadedView source={plansProvider} errorFallback="加载套餐失败" hasReloadBanner>
        {() => null}
      </XbLoadedView>
    </XbBrandScaffold>
  );
}
