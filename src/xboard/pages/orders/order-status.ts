/** What each order status means on screen, and in which order they may follow each other. */
import cancelIcon from '@material-design-icons/svg/round/cancel.svg?raw';
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import offlineIcon from '@material-design-icons/svg/round/cloud_off.svg?raw';
import hourglassIcon from '@material-design-icons/svg/round/hourglass_top.svg?raw';
import clockIcon from '@material-design-icons/svg/round/schedule.svg?raw';
import verifiedIcon from '@material-design-icons/svg/round/verified.svg?raw';
import type { OrderSummary, XbOrderStatus } from '../../panel/models.ts';
import type { XbDomainError, XbResult } from '../../panel/results.ts';
import type { XbToastTone } from '../../widgets/XbCenterToast.tsx';

/**
 * Covers every status, so a table that lacks one does not compile.
 */
type ByStatus<T> = Record<XbOrderStatus, T>;

/**
 * A `processing` order is still open: it is followed until a final status arrives.
 */
export const isOpen = (status: XbOrderStatus): boolean => status === 'pending' || status === 'processing';
/**
 * `discounted` counts as paid, so it also starts the refresh that follows a payment. `cancelled`
 * is neither open nor paid.
 */
export const isPaid = (status: XbOrderStatus): boolean => status === 'completed' || status === 'discounted';

export const planNameOf = (order: OrderSummary): string => order.planName ?? '套餐订单';

/**
 * Only the comparison matters. With `processing` known, a late `pending` loses (1 > 0) and
 * `processing` stays. The three final statuses share 2, so an incoming `cancelled` replaces a
 * known `completed`, as 2 > 2 is false. With nothing known, the incoming status is taken.
 */
const stages: ByStatus<number> = { pending: 0, processing: 1, cancelled: 2, completed: 2, discounted: 2 };

/** A late response never takes a status back. One final status may replace another. */
export const newerStatus = (known: XbOrderStatus | undefined, incoming: XbOrderStatus): XbOrderStatus =>
  known && stages[known] > stages[incoming] ? known : incoming;

/**
 * Shared by the card and the toast, so that both give the same warning against paying twice.
 */
const provisioningText = '付款已确认，正在开通服务，请勿重复支付。';

export const statusCards: ByStatus<{ icon: string; title: string; text: string }> = {
  pending: { icon: clockIcon, title: '待支付', text: '请选择您的支付方式完成订单' },
  processing: { icon: hourglassIcon, title: '开通中', text: provisioningText },
  cancelled: { icon: cancelIcon, title: '已取消', text: '订单已取消' },
  completed: { icon: checkIcon, title: '已完成', text: '订单已支付完成' },
  discounted: { icon: verifiedIcon, title: '已折抵', text: '订单已折抵到其他订单' },
};

export const statusTags: ByStatus<{ icon: string; text: string; color: string }> = {
  pending: { icon: clockIcon, text: '待支付', color: 'var(--xb-amber)' },
  processing: { icon: clockIcon, text: '处理中', color: 'var(--xb-amber)' },
  cancelled: { icon: cancelIcon, text: '已取消', color: 'var(--xb-red)' },
  completed: { icon: checkIcon, text: '已完成', color: 'var(--xb-green)' },
  discounted: { icon: checkIcon, text: '已抵扣', color: 'var(--xb-green)' },
};

interface StatusToast {
  title: string;
  message: string;
  tone: XbToastTone;
}

/**
 * Has no icons: `statusToast` takes them from `statusCards`. The two paid statuses announce a
 * refresh, which `OrderFollower` starts when it learns of such a status.
 */
const statusToasts: ByStatus<StatusToast> = {
  pending: { title: '订单仍待支付', message: '若已完成付款，请稍后再试。', tone: 'warning' },
  processing: { title: '开通中', message: provisioningText, tone: 'info' },
  cancelled: { title: '订单已取消', message: '如需购买，请重新创建订单。', tone: 'neutral' },
  completed: { title: '支付成功', message: '正在刷新套餐与节点信息。', tone: 'success' },
  discounted: { title: '订单已折抵', message: '正在刷新套餐与节点信息。', tone: 'success' },
};

/**
 * Partial on purpose: any other kind of error gets the general text in `statusToast`.
 */
const failureMessages: Partial<Record<XbDomainError['$kind'], string>> = {
  XbNetwork: '请检查网络后重新检测。',
  XbUnauthorized: '登录已失效，请重新登录。',
};

/** The toast for the result of a status check. */
export function statusToast(result: XbResult<XbOrderStatus>): StatusToast & { icon: string } {
  // An ok result means only that the status is known, so a cancelled order comes through here too,
  // with its neutral tone.
  if (result.ok) return { ...statusToasts[result.value], icon: statusCards[result.value].icon };
  // Only the kind of the error picks the text; its own message is not shown.
  const message = failureMessages[result.error.$kind] ?? '暂未获取到最新状态，请稍后重新检测。';
  return { title: '检测失败', message, tone: 'error', icon: offlineIcon };
}
