/** Moves commission to the account balance, asks for a withdrawal, and explains its rules. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import arrowIcon from '@material-design-icons/svg/round/arrow_forward.svg?raw';
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import { useAtom, useAtomValue } from 'jotai';
import { useEffect, useState, type ReactNode } from 'react';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { inviteInfoProvider, withdrawMethodsProvider } from '../../panel/account-data.ts';
import type { XbInviteInfo } from '../../panel/models.ts';
import { formatYuan } from '../../util/format.ts';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbDialogActions } from '../../widgets/XbConfirm.tsx';
import { XbDialog } from '../../widgets/XbDialog.tsx';
import { XbSelect } from '../../widgets/XbSelect.tsx';
import { XbFitText } from '../../widgets/XbTag.tsx';
import {
  commissionWriteProvider,
  commissionWritesProvider,
  type CommissionWrite,
} from './commission-writes.ts';
import { parseTransferAmount } from './transfer-amount.ts';
import css from './CommissionDialogs.module.css';

/** In yuan. */
export const withdrawThreshold = 200;
/**
 * Serves twice: as the whole list when the panel names no methods, and through its first entry as
 * the initial choice in the withdrawal dialog.
 */
const defaultMethods = ['支付宝', 'USDT', 'Paypal'];

/**
 * The amount in the first rule comes from `withdrawThreshold`, which the balance card also uses to
 * enable its button, so the two cannot drift apart. The number of buyers is plain text.
 */
export function WithdrawRuleDialog() {
  const route = useRoute();
  const closeButton = (
    <XbButton isWide onPressed={() => route?.close()}>
      知道了
    </XbButton>
  );
  return (
    <XbDialog title="佣金提现说明" actions={closeButton}>
      <div className={css.column}>
        <p>满足以下条件后即可申请佣金提现：</p>
        <ul className={css.rules}>
          {[`佣金余额 ≥ ¥${withdrawThreshold}`, '已购买用户达到 20 人'].map((rule) => (
            <li key={rule}>
              <Icon svg={checkIcon} size={18} />
              <span>{rule}</span>
            </li>
          ))}
        </ul>
        <p className={css.note}>
          未达门槛时，可先将佣金「划转到余额」，用于购买 / 续费套餐抵扣（划转无门槛）。
        </p>
      </div>
    </XbDialog>
  );
}

/** The newest summary, which is reloaded after every call. It is dropped at sign-out, while the dialog still closes. */
const useLatestInfo = (initial: XbInviteInfo) => useAtomValue(inviteInfoProvider).value ?? initial;

/**
 * Checks the typed amount against the newest commission, not the one the dialog was opened with.
 * If the field holds 150 and a reload lowers the commission to 50, the next attempt is refused.
 */
export function TransferDialog({ info }: { info: XbInviteInfo }) {
  const writes = useAtomValue(commissionWritesProvider);
  const { commissionBalanceYuan, balanceYuan } = useLatestInfo(info);
  // Worked out again on each render, so 全部 fills in the current balance: 50 gives 50.00.
  const everything = commissionBalanceYuan.toFixed(2);
  // The balance is only the initial text. A reload changes the limit but leaves alone what the
  // user has typed.
  const [text, setText] = useState(everything);
  // An invalid amount ends in a toast and sends nothing. A valid one only starts the write;
  // `MoneyDialog` picks it up from the shared state and reports the result.
  function submit() {
    const amount = parseTransferAmount(text, commissionBalanceYuan);
    if ('error' in amount) XbCenterToast.showBrief(amount.error);
    else writes.transfer(amount.yuan);
  }
  const allButton = (
    <XbButton type="text" onPressed={() => setText(everything)}>
      全部
    </XbButton>
  );
  return (
    <MoneyDialog kind="transfer" onSubmit={submit}>
      <p className={css.intro}>佣金余额划转到账户余额后，可在购买 / 续费套餐时直接抵扣。</p>
      <div className={css.balances}>
        <Balance caption="佣金余额" yuan={commissionBalanceYuan} />
        <Icon svg={arrowIcon} size={20} />
        <Balance caption="账户余额" yuan={balanceYuan} />
      </div>
      <div className={css.amount}>
        <TextField
          value={text}
          hint="划转金额"
          inputMode="decimal"
          autoComplete="off"
          suffix={allButton}
          onChanged={setText}
        />
        <span aria-hidden>¥</span>
      </div>
    </MoneyDialog>
  );
}

function Balance({ caption, yuan }: { caption: string; yuan: number }) {
  return (
    <dl>
      <dt>{caption}</dt>
      <dd>
        <XbFitText align="center">{formatYuan(yuan)}</XbFitText>
      </dd>
    </dl>
  );
}

/**
 * Withdraws the whole commission. The amount is shown for information only and is not handed to
 * `withdraw`, which gets just the method and the account.
 */
export function WithdrawDialog({ info }: { info: XbInviteInfo }) {
  const writes = useAtomValue(commissionWritesProvider);
  const { commissionBalanceYuan } = useLatestInfo(info);
  const panelMethods = useAtomValue(withdrawMethodsProvider);
  // Guarantees at least one entry, on which the `methods[0]!` below relies.
  const methods = panelMethods.length > 0 ? panelMethods : defaultMethods;
  const [chosen, setChosen] = useState(defaultMethods[0]!);
  // Derived rather than stored, so the selection stays valid if the panel's list changes while the
  // dialog is open. With 银行卡 and USDT on offer, the initial 支付宝 is missing and 银行卡 is used; if the
  // chosen method turns up in a later list, it applies again.
  const method = methods.includes(chosen) ? chosen : methods[0]!;
  const [account, setAccount] = useState('');
  // An account of spaces counts as empty. Otherwise the trimmed value is sent, ' anna ' as 'anna',
  // while the field keeps its text.
  function submit() {
    if (account.trim() === '') XbCenterToast.showBrief('请输入收款账户');
    else writes.withdraw({ method, account: account.trim() });
  }
  return (
    <MoneyDialog kind="withdrawal" onSubmit={submit}>
      <p className={css.intro}>
        提现须符合提现条件，否则不予受理。经后台审核后 3
        个工作日将佣金打款到你的收款账户，如果是支付宝提现，请联系在线客服提供收款码。
      </p>
      <dl className={css.total}>
        <dt>提现金额（整笔佣金）</dt>
        <dd>{formatYuan(commissionBalanceYuan)}</dd>
      </dl>
      <XbSelect name="收款方式" options={methods} value={method} onChanged={setChosen} />
      <TextField value={account} hint="收款账户" autoComplete="off" onChanged={setAccount} />
      <p className={css.note}>
        <Icon svg={infoIcon} size={15} />
        {`提现为整笔佣金，金额不可拆分；门槛 ¥${withdrawThreshold}，到账时间以后台审核为准`}
      </p>
    </MoneyDialog>
  );
}

/**
 * Keyed by the kind of write, so a new kind needs an entry here before `MoneyDialog` can show it.
 */
const texts = {
  transfer: {
    title: '划转到账户余额',
    confirm: '确认划转',
    waiting: '正在划转佣金',
    done: '划转成功，已转入账户余额',
    failed: '划转失败，请重试',
  },
  withdrawal: {
    title: '佣金提现',
    confirm: '提交申请',
    waiting: '正在提交提现申请',
    done: '提现申请已提交，请等待后台审核',
    failed: '提现失败，请重试',
  },
};

interface MoneyDialogProps {
  kind: CommissionWrite['kind'];
  /**
   * Called only while the balance is known; checking the input is left to the dialog that passes
   * it.
   */
  onSubmit: () => void;
  children: ReactNode;
}

/** Reports the result of the call in flight, also of one that was started before the dialog was closed and reopened. */
function MoneyDialog({ kind, onSubmit, children }: MoneyDialogProps) {
  const route = useRoute();
  const write = useAtomValue(commissionWriteProvider);
  const [{ status }, reload] = useAtom(inviteInfoProvider);
  const { title, confirm, done, failed } = texts[kind];
  // Goes by the kind of the write in flight, which may differ from this dialog's: a withdrawal can
  // still be running when the transfer dialog is opened. A running write takes precedence over the
  // reload of the balance.
  useWaitNotice(write ? texts[write.kind].waiting : status === 'pending' && '正在核对余额');

  // No clean-up: `write` turns null just before its result arrives.
  useEffect(() => {
    // A write of the other kind still keeps the button busy, but its result must not close this
    // dialog or appear under its texts.
    if (write?.kind !== kind) return;
    void write.result.then((result) => {
      // Checked when the result arrives, not when the wait begins. A dialog closed in the meantime
      // stays silent, and one opened since has its own effect waiting on the same write.
      if (!route?.isOpen) return;
      // The dialog stays open with its input, so the user can simply try again.
      if (!result.ok) return XbCenterToast.showFailure(result.error, failed);
      route.close();
      XbCenterToast.showBrief(done);
    });
  }, [write, kind, route, done, failed]);

  // Without a handler the button is disabled. After a call with an unknown outcome, only the
  // reloaded balance tells whether the money has moved, so nothing may be sent while that load is
  // pending or has failed.
  const onConfirm = status === 'fulfilled' ? onSubmit : undefined;
  // A failed load adds a row with a retry button above the fields instead of replacing them, so
  // the typed text survives.
  return (
    <XbDialog
      title={title}
      actions={<XbDialogActions confirmLabel={confirm} isBusy={write !== null} onConfirm={onConfirm} />}
    >
      <div className={css.column}>
        {status === 'rejected' && (
          <div className={css.failure}>
            <span role="alert">加载邀请信息失败</span>
            <XbButton type="text" onPressed={() => void reload()}>
              重试
            </XbButton>
          </div>
        )}
        {children}
      </div>
    </XbDialog>
  );
}
