/** The coupon field: has a code checked for the chosen plan and period, and keeps the accepted coupon. */
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import { useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import type { CouponInfo, XbPlanPeriod } from '../../panel/models.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbSectionCard } from '../../widgets/XbCard.tsx';
import css from './CouponField.module.css';

interface CouponState {
  isChecking?: boolean;
  applied?: CouponInfo;
  error?: string;
}

export function useCoupon(planId: bigint, period: XbPlanPeriod | undefined) {
  const service = useAtomValue(xboardServiceProvider);
  const [state, setState] = useState<CouponState>({});
  const request = useRef<object | null>(null);
  useWaitNotice(state.isChecking && '正在验证优惠码');

  async function check(code: string) {
    if (request.current || !period) return;
    if (code === '') return setState({ error: '请输入优惠码' });
    const own = (request.current = {});
    setState({ isChecking: true });
    const result = await service.checkCoupon(code, planId, period);
    if (request.current !== own) return;
    request.current = null;
    if (!result.ok) setState({ error: xbErrorMessage(result.error, '优惠码验证失败') });
    else setState(result.value ? { applied: result.value } : { error: '优惠码无效' });
  }

  /** Also drops the result of a check in flight. */
  function drop() {
    request.current = null;
    setState({});
  }

  return { ...state, check, drop };
}

interface CouponFieldProps {
  coupon: ReturnType<typeof useCoupon>;
  isDisabled: boolean;
}

export function CouponField({ coupon, isDisabled }: CouponFieldProps) {
  const [text, setText] = useState('');
  const isLocked = isDisabled || coupon.isChecking;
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
