/** What stands in place of the nodes, with the way out: sign in, renew, buy traffic or try again. */
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import cloudOffIcon from '@material-design-icons/svg/round/cloud_off.svg?raw';
import loginIcon from '@material-design-icons/svg/round/login.svg?raw';
import publicIcon from '@material-design-icons/svg/round/public.svg?raw';
import cartIcon from '@material-design-icons/svg/round/shopping_cart.svg?raw';
import warningIcon from '@material-design-icons/svg/round/warning_amber.svg?raw';
import { useAtomValue } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { userProfileProvider } from '../../panel/account-data.ts';
import { diskFullText } from '../../subscription/disk-space.ts';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbEmptyState, XbErrorRetry } from '../../widgets/XbEmptyState.tsx';
import { XbLoading } from '../../widgets/XbSpinner.tsx';
import { panelPages } from '../panel-pages.tsx';
import type { UnavailableReason } from './unavailable-reason.ts';

/**
 * Needs no account data; signing in is left to the caller.
 */
export function GuestNodes({ onLogin }: { onLogin: () => void }) {
  return (
    <XbEmptyState
      icon={publicIcon}
      title="登录后查看专属线路"
      message={'高速节点由服务端下发，\n登录账号即可同步全部线路。'}
      action={{ label: '立即登录', icon: loginIcon, onPressed: onLogin }}
    />
  );
}

interface NodesUnavailableProps {
  reason: UnavailableReason;
  /**
   * Used when the way out is a renewal or purchase.
   */
  onGoToMine: () => void;
  /**
   * Used when trying again may help, that is after a failed load or a full disk.
   */
  onRetry: () => void;
}

/**
 * Checks the reasons one by one and returns at the first match, so a new reason without its own
 * branch would end up in the renewal text at the bottom.
 */
export function NodesUnavailable({ reason, onGoToMine, onRetry }: NodesUnavailableProps) {
  if (reason === 'loading') return <XbLoading />;
  if (reason === 'loadFailed')
    return <XbErrorRetry message="线路加载失败，请检查网络后重试" onRetry={onRetry} />;
  if (reason === 'diskFull') return <XbErrorRetry message={diskFullText} onRetry={onRetry} />;
  if (reason === 'exhausted') return <ExhaustedNodes />;
  // Reached by all remaining reasons; the wording stays open about whether the plan expired or
  // never took effect.
  return (
    <XbEmptyState
      icon={cloudOffIcon}
      title="当前无可用线路"
      message={'套餐可能已到期或未生效，\n续费 / 购买套餐后即可同步线路。'}
      action={{ label: '前往续费 / 购买', onPressed: onGoToMine }}
    />
  );
}

/**
 * A component of its own, so that the profile is subscribed to only while the exhausted state is
 * on screen.
 */
function ExhaustedNodes() {
  const navigator = useNavigator();
  // Before the profile has a value, both fields fall back to null, the same as for an account
  // without a plan.
  const { planId = null, planName = null } = useAtomValue(userProfileProvider).value ?? {};
  // The reset page needs a plan id. Without one, the first button leads to the list of plans, just
  // like the second.
  const resetPage = planId === null ? panelPages.plans : panelPages.trafficReset(planId, planName);
  return (
    <XbEmptyState
      icon={warningIcon}
      title="当前套餐流量已用尽"
      message={'流量用尽后线路暂不可用。\n可购买流量包恢复本周期流量，或购买 / 更改其他套餐。'}
      action={{ label: '购买流量包', icon: boltIcon, onPressed: () => void pushXbPage(navigator, resetPage) }}
      secondary={{
        label: '购买 / 更改套餐',
        icon: cartIcon,
        // Opens the plans whether or not the account has one now.
        onPressed: () => void pushXbPage(navigator, panelPages.plans),
      }}
    />
  );
}
