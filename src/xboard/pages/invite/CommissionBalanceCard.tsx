/** Commission and account balance, with the buttons that transfer and withdraw. */
import bankIcon from '@material-design-icons/svg/round/account_balance.svg?raw';
import walletIcon from '@material-design-icons/svg/round/account_balance_wallet.svg?raw';
import helpIcon from '@material-design-icons/svg/round/help_outline.svg?raw';
import lockIcon from '@material-design-icons/svg/round/lock.svg?raw';
import savingsIcon from '@material-design-icons/svg/round/savings.svg?raw';
import swapIcon from '@material-design-icons/svg/round/swap_horiz.svg?raw';
import type { ReactElement } from 'react';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbInviteInfo } from '../../panel/models.ts';
import { showXbDialog } from '../../widgets/XbDialog.tsx';
import { XbFitText } from '../../widgets/XbTag.tsx';
import {
  TransferDialog,
  WithdrawDialog,
  WithdrawRuleDialog,
  withdrawThreshold,
} from './CommissionDialogs.tsx';
import css from './CommissionBalanceCard.module.css';

/**
 * Shows the figures it is given and loads nothing itself. The transfer and withdrawal dialogs
 * receive the same `info` only as a starting value; once open, they follow the newest summary on
 * their own.
 */
export function CommissionBalanceCard({ info }: { info: XbInviteInfo }) {
  const navigator = useNavigator();
  // Loaded this way, the second of two taps in one turn is dropped.
  const open = (dialog: ReactElement) => () => void showXbDialog(navigator, async () => dialog);
  // The limit is inclusive: at 200 yuan the button is enabled and reads 佣金提现, while at 199.99 it
  // is disabled, shows a lock and names the threshold instead. Transfers have no such limit, so
  // their button is never disabled here.
  const canWithdraw = info.commissionBalanceYuan >= withdrawThreshold;
  // The commission has to stay the first balance, because the tests read the first definition on
  // the page as the commission. The help button holds only an icon, so its label is what gives it
  // a name.
  return (
    <div className={css.card}>
      <div className={css.balances}>
        <Balance icon={savingsIcon} label="佣金余额" yuan={info.commissionBalanceYuan} />
        <Balance icon={walletIcon} label="账户余额" yuan={info.balanceYuan} note="购买套餐可抵扣" />
      </div>
      <button
        type="button"
        className={css.help}
        aria-label="佣金提现说明"
        onClick={open(<WithdrawRuleDialog />)}
      >
        <Icon svg={helpIcon} size={18} />
      </button>
      <div className={css.buttons}>
        <button type="button" className={css.filled} onClick={open(<TransferDialog info={info} />)}>
          <Icon svg={swapIcon} size={18} />
          划转到余额
        </button>
        <button type="button" disabled={!canWithdraw} onClick={open(<WithdrawDialog info={info} />)}>
          <Icon svg={canWithdraw ? bankIcon : lockIcon} size={16} />
          {canWithdraw ? '佣金提现' : `满 ¥${withdrawThreshold} 可提现`}
        </button>
      </div>
    </div>
  );
}

/**
 * Always shows two decimals, so 50 becomes 50.00. The currency sign is a separate, smaller
 * element, yet the text content still reads as one amount, such as ¥180.01. Without a note, the
 * last line is left out entirely.
 */
function Balance({ icon, label, yuan, note }: { icon: string; label: string; yuan: number; note?: string }) {
  return (
    <dl>
      <dt>
        <Icon svg={icon} size={15} />
        {label}
      </dt>
      <dd className={css.amount}>
        <XbFitText>
          <small>¥</small>
          {yuan.toFixed(2)}
        </XbFitText>
      </dd>
      {note && <dd className={css.note}>{note}</dd>}
    </dl>
  );
}
