/** While a slow provider keeps controls locked, a toast says what the app waits for. */
import hourglassIcon from '@material-design-icons/svg/round/hourglass_top.svg?raw';
import { useEffect } from 'react';
import { XbCenterToast } from './XbCenterToast.tsx';

/** An ordinary call has returned by then. */
const patience = 4000;

/** `waitingFor` names the call, for example '正在提交订单'. Call the returned function when it has ended. */
export function startWaitNotice(waitingFor: string): () => void {
  let dismiss: (() => void) | undefined;
  const timer = setTimeout(() => {
    const look = { title: waitingFor, icon: hourglassIcon, tone: 'info', duration: 600_000 } as const;
    dismiss = XbCenterToast.show('服务响应较慢，请稍候。', look);
  }, patience);
  return () => {
    clearTimeout(timer);
    dismiss?.();
  };
}

/** The same for as long as `waitingFor` is set. */
export function useWaitNotice(waitingFor: string | false | null | undefined): void {
  useEffect(() => (waitingFor ? startWaitNotice(waitingFor) : undefined), [waitingFor]);
}
