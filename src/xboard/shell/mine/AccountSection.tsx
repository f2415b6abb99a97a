/** The account card while it loads, after a failure and with data, and the ways to renew, change or reset the plan. */
import cloudOffIcon from '@material-design-icons/svg/round/cloud_off.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import warningIcon from '@material-design-icons/svg/round/warning_amber.svg?raw';
import { useAtom } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { userProfileProvider } from '../../panel/account-data.ts';
import type { XbDomainSubscription } from '../../panel/models.ts';
import { usedFraction } from '../../util/format.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import type { XbContent } from '../../widgets/open-route.tsx';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCard } from '../../widgets/XbCard.tsx';
import { XbSkeletonBar } from '../../widgets/XbSkeletonView.tsx';
import { XbSyncBanner } from '../../widgets/XbSpinner.tsx';
import { HomeBanner } from '../home/HomeBanner.tsx';
import { panelPages } from '../panel-pages.tsx';
import { AccountCard, isNearLimit } from './AccountCard.tsx';
import css from './AccountSection.module.css';

interface AccountSectionProps {
  isActive: boolean;
  /** Whether the tab already says that it is being refreshed. */
  isRefreshing: boolean;
}

/**
 * The order of the checks decides what shows: a running retry, then a failure, then missing data,
 * then the card. A rejected status wins over a value, so the error card appears even if older data
 * is still there.
 */
export function AccountSection({ isActive, isRefreshing }: AccountSectionProps) {
  // Writing to the atom loads the profile again, which is what the retry button does through the
  // guard.
  const [{ status, value }, reload] = useAtom(userProfileProvider);
  const { submitting: isRetrying, guardSubmit } = useSubmitGuard();
  // The tab puts up its own banner during a refresh, so the skeleton drops its text then.
  // Otherwise two banners would show at once.
  const skeleton = (message: string) => <AccountSkeleton message={isRefreshing ? null : message} />;
  // Tested before the status, so that a retry replaces the error card with the skeleton whatever
  // the status says meanwhile.
  if (isRetrying) return skeleton('正在刷新服务，请稍候…');
  if (status === 'rejected') return <AccountError onRetry={() => void guardSubmit(reload)} />;
  if (!value) return skeleton('正在同步账号与套餐信息…');
  return (
    <div className={css.section}>
      <AccountCard subscription={value} isActive={isActive} />
      <PlanActions subscription={value} />
    </div>
  );
}

/**
 * The buttons stay in step with the plan: with one, renewing and changing are offered, and without
 * one just buying. The reset banner needs a plan too, because its page takes the plan's ID and
 * name. Its percentage is rounded for display, so a used fraction of 0.9 reads 90%.
 */
function PlanActions({ subscription }: { subscription: XbDomainSubscription }) {
  const navigator = useNavigator();
  // Returns a handler and does not open the page itself, so it can be called during rendering.
  const open = (page: XbContent) => () => void pushXbPage(navigator, page);
  const { planId, planName, totalBytes } = subscription;
  // A plan ID with a total of 0 bytes counts as no plan. Being a const, this condition also
  // narrows planId to a non-null value where it is tested below.
  const hasPlan = planId !== null && totalBytes !== 0;
  return (
    <>
      <div className={css.buttons}>
        {hasPlan && <XbButton onPressed={open(panelPages.renewal(planId))}>续费当前套餐</XbButton>}
        <XbButton type="outlined" onPressed={open(panelPages.plans)}>
          {hasPlan ? '购买 / 更改套餐' : '购买套餐'}
        </XbButton>
      </div>
      {hasPlan && isNearLimit(subscription) && (
        <HomeBanner
          tint="var(--xb-amber-deep)"
          icon={warningIcon}
          title={`流量即将用尽 · 已用 ${Math.round(usedFraction(subscription) * 100)}%`}
          subtitle="购买重置包立即恢复本月流量"
          action="流量重置"
          isCompact={false}
          onPressed={open(panelPages.trafficReset(planId, planName))}
        />
      )}
    </>
  );
}

/**
 * Copies the outline of the loaded section, a card above two buttons, so the layout moves little
 * when the data arrives. The buttons have no handler. A null message leaves out the banner and
 * keeps the bars.
 */
function AccountSkeleton({ message }: { message: string | null }) {
  return (
    <div className={css.section}>
      {message && <XbSyncBanner text={message} />}
      <XbCard padding={18} className={css.section}>
        <XbSkeletonBar width="40%" height={16} />
        <XbSkeletonBar width="55%" height={28} />
        <XbSkeletonBar height={7} />
        <XbSkeletonBar width="70%" height={12} />
        <XbSkeletonBar width="60%" height={12} />
      </XbCard>
      <div className={css.buttons} data-disabled>
        <XbButton>续费当前套餐</XbButton>
        <XbButton type="outlined">购买 / 更改套餐</XbButton>
      </div>
    </div>
  );
}

/**
 * Has no state of its own: pressing the button makes AccountSection switch to the skeleton, which
 * removes this card until the retry ends.
 */
function AccountError({ onRetry }: { onRetry: () => void }) {
  return (
    <XbCard padding={20} className={css.error}>
      <Icon svg={cloudOffIcon} size={36} />
      <h2>账号信息加载失败</h2>
      <p>请检查网络后重试，期间不影响连接与节点使用</p>
      <XbButton type="outlined" icon={refreshIcon} onPressed={onRetry}>
        重新加载
      </XbButton>
    </XbCard>
  );
}
