/** The coupon field: has a code checked for the chosen plan and period, and keeps the accepted coupon. */
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import { useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { withTimeout } from '../../../common/timing.ts';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import type { CouponInfo, XbPlanPeriod } from '../../panel/models.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbSectionCard } from '../../widgets/XbCard.tsx';
import css from './CouponField.module.css';

/**
 * Each update replaces the whole object rather than merging into it, so starting a check also
 * clears the earlier coupon and error.
 */
interface CouponState {
  isChecking?: boolean;
  applied?: CouponInfo | undefined;
  error?: string;
}

/** How long an order waits for a check, in milliseconds. */
const longestWait = 10_000;

/**
 * The accepted coupon belongs to one plan and period, but the hook does not notice when these
 * change. The caller has to call drop() then, as usePurchase does in select().
 */
export function useCoupon(planId: bigint, period: XbPlanPeriod | undefined) {
  const service = useAtomValue(xboardServiceProvider);
  const [state, setState] = useState<CouponState>({});
  // Holds the current check and also identifies it: a result counts only while its own promise is
  // still stored here. A ref is readable at once after an await, where state would be that of an
  // older render.
  const checkInFlight = useRef<Promise<CouponState> | null>(null);
  useWaitNotice(state.isChecking && '正在验证优惠码');

  async function check(code: string) {
    if (checkInFlight.current || !period) return;
    // This replaces an accepted coupon too, so submitting an empty field removes it.
    if (code === '') return setState({ error: '请输入优惠码' });
    setState({ isChecking: true });
    const own = (checkInFlight.current = send(code, period));
    const result = await own;
    // False if drop() or a timeout in settled() has cleared the ref meanwhile, or a newer check
    // has taken its place. The late result is then ignored.
    if (checkInFlight.current === own) finish(result);
  }

  function finish(result: CouponState) {
    checkInFlight.current = null;
    // Rendered at once, because an order that is placed now must carry the coupon.
    flushSync(() => setState(result));
  }

  async function send(code: string, forPeriod: XbPlanPeriod): Promise<CouponState> {
    const result = await service.checkCoupon(code, planId, forPeriod);
    if (!result.ok) return { error: xbErrorMessage(result.error, '优惠码验证失败') };
    return result.value ? { applied: result.value } : { error: '优惠码无效' };
  }

  /** For an order: the coupon that it is to carry, or the error of the check that it has waited for. */
  async function settled(): Promise<CouponState> {
    // Leaves out the error of a check that is already over, so a rejected code does not block an
    // order without a coupon.
    if (!checkInFlight.current) return { applied: state.applied };
    const tooLate = { error: '优惠码验证超时，请重试' };
    const result = await withTimeout(checkInFlight.current, () => tooLate, longestWait);
    // Compared by identity, which tells the timeout from a check that failed by itself. Finishing
    // here clears the ref, so an answer after the ten seconds changes nothing and a new check can
    // start.
    if (result === tooLate) finish(result);
    return result;
  }

  /** Also drops the result of a check in flight. */
  function drop() {
    checkInFlight.current = null;
    setState({});
  }

  return { ...state, check, settled, drop };
}

interface CouponFieldProps {
  coupon: ReturnType<typeof useCoupon>;
  isDisabled: boolean;
}

export function CouponField({ coupon, isDisabled }: CouponFieldProps) {
  // Separate from the accepted coupon: typing another code leaves coupon.applied as it is until
  // that code is checked.
  const [text, setText] = useState('');
  const isLocked = isDisabled || coupon.isChecking;
  // Trimmed, so " HALF " is sent as "HALF", and a lone space becomes the empty code that check()
  // answers with an error.
  const check = isLocked ? undefined : () => void coupon.check(text.trim());
  function clear() {
    coupon.drop();
    setText('');
  }
  return (
    <XbSectionCard title="优惠码">
      <div className={css.row}>
        <TextField
          value={text}
          hint="输入优惠码（如有）"
          autoComplete="off"
          error={coupon.error}
          onChanged={isLocked ? undefined : setText}
          onSubmitted={check}
        />
        <XbButton type="outlined" isBusy={coupon.isChecking} onPressed={check}>
          验证
        </XbButton>
      </div>
      {coupon.applied && (
        <div className={css.applied}>
          <Icon svg={checkIcon} size={16} />
          <span role="status">优惠券已应用</span>
          <XbButton type="text" onPressed={isLocked ? undefined : clear}>
            取消
          </XbButton>
        </div>
      )}
    </XbSectionCard>
  );
}
