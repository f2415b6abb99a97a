/** Asks before a new plan replaces the one in use. */
import arrowIcon from '@material-design-icons/svg/round/arrow_forward.svg?raw';
import type { Access } from '../../../common/atoms.ts';
import type { Route } from '../../../navigation/navigator.ts';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { userProfileProvider } from '../../panel/account-data.ts';
import type { PlanItem } from '../../panel/models.ts';
import { startWaitNotice } from '../../widgets/use-wait-notice.ts';
import { XbDialogActions } from '../../widgets/XbConfirm.tsx';
import { showXbDialog, XbDialog } from '../../widgets/XbDialog.tsx';
import { needsSwitchConfirm } from './plans.ts';
import css from './SwitchPlanDialog.module.css';

/** True if the plan may be bought: it replaces nothing, or the user agreed. If that is not known, the user is asked. */
export async function askToSwitchPlan({ get, set }: Access, page: Route, plan: PlanItem): Promise<boolean> {
  let { status, value: subscription } = get(userProfileProvider);
  // An outdated subscription is reason enough to ask, but not to skip the question.
  if (status !== 'fulfilled' && !(subscription && needsSwitchConfirm(subscription, plan.id))) {
    const stopNotice = startWaitNotice('正在核对当前套餐');
    const result = await set(userProfileProvider);
    stopNotice();
    if (result.ok) subscription = result.value;
  }
  if (subscription && !needsSwitchConfirm(subscription, plan.id)) return true;
  if (!page.isOpen) return false;
  const dialog = <SwitchPlanDialog from={subscription?.planName ?? '当前套餐'} to={plan.name} />;
  return (await showXbDialog<boolean>(page.navigator, dialog)) === true;
}

function SwitchPlanDialog({ from, to }: { from: string; to: string }) {
  const route = useRoute();
  return (
    <div className={css.centered}>
      <XbDialog
        title="确认更换套餐？"
        actions={
          <XbDialogActions
            cancelLabel="再想想"
            confirmLabel="确认更换"
            onConfirm={() => route?.close(true)}
          />
        }
      >
        <p className={css.warning}>
          你当前有正在使用的套餐，购买不同套餐将<strong>覆盖现有套餐</strong>
          ，原套餐的剩余流量与有效期不再保留。
        </p>
        <div className={css.comparison}>
          <div>
            当前<strong>{from}</strong>
          </div>
          <Icon svg={arrowIcon} size={20} />
          <div className={css.next}>
            更换为<strong>{to}</strong>
          </div>
        </div>
      </XbDialog>
    </div>
  );
}
