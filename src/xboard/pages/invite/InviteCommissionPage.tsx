/** Balances, statistics, links to share, the invite code, and how commission is earned. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import usersIcon from '@material-design-icons/svg/round/group.svg?raw';
import pendingIcon from '@material-design-icons/svg/round/hourglass_top.svg?raw';
import totalIcon from '@material-design-icons/svg/round/paid.svg?raw';
import rateIcon from '@material-design-icons/svg/round/percent.svg?raw';
import receiptIcon from '@material-design-icons/svg/round/receipt_long.svg?raw';
import { atom, useAtomValue } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { inviteInfoProvider, shareLinkProvider } from '../../panel/account-data.ts';
import type { XbInviteInfo } from '../../panel/models.ts';
import { formatYuan } from '../../util/format.ts';
import { useIsWide } from '../../widgets/XbArea.tsx';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { pushXbPage, XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbCard, XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbListCard, XbListRow } from '../../widgets/XbListCard.tsx';
import { XbFitText } from '../../widgets/XbTag.tsx';
import { CommissionBalanceCard } from './CommissionBalanceCard.tsx';
import { CommissionFlow } from './CommissionFlow.tsx';
import { CommissionRecordsPage } from './CommissionRecordsPage.tsx';
import { InviteCodeCard } from './InviteCodeCard.tsx';
import { XbShareLinksCard } from './XbShareLinksCard.tsx';
import css from './InviteCommissionPage.module.css';

/** The summary, pending until the share link has settled too. A failed share link is no failure of the page. */
const pageDataProvider = atom(
  (get) => {
    // Read on each evaluation, even when the result below is 'pending'. That keeps both atoms as
    // dependencies from the start, so the summary isn't first asked for after the share link has
    // settled.
    const summary = get(inviteInfoProvider);
    // Only 'pending' holds the page back. A rejected share link falls through to the summary and
    // merely leaves out the links card, while a failed summary is passed on for XbLoadedView to
    // show. Without the wait, the links card could turn up late and push the invite code down.
    return get(shareLinkProvider).status === 'pending' ? { status: 'pending' as const } : summary;
  },
  (_get, set) => Promise.all([set(inviteInfoProvider), set(shareLinkProvider)]),
);

/**
 * Pulling down or retrying writes to pageDataProvider, which reloads the summary and the share
 * link together. The render function receives the summary alone, so Sections reads the link
 * itself.
 */
export function InviteCommissionPage() {
  return (
    <XbBrandScaffold title="邀请返佣" maxWidth={1000}>
      <XbLoadedView<XbInviteInfo>
        source={pageDataProvider}
        errorFallback="加载邀请信息失败"
        skeleton="invite"
        canPull
      >
        {(info) => <Sections info={info} />}
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

function Sections({ info }: { info: XbInviteInfo }) {
  // RecordsEntry has two places but is rendered once: it closes the left column when there is room
  // for two, and otherwise comes last on the page, after the explanation of the commission flow.
  const isWide = useIsWide(760);
  // The status has to be checked as well as the value, because this page is also shown when the
  // share link was rejected. A link that loaded but is not enabled leaves the card out too.
  const { status, value: link } = useAtomValue(shareLinkProvider);
  return (
    <XbScrollView>
      <div className={css.columns} data-wide={isWide || undefined}>
        <div>
          <CommissionBalanceCard info={info} />
          <Statistics info={info} />
          <p className={css.tip}>
            <Icon svg={infoIcon} size={15} />
            「确认中佣金」为好友新订单产生的待确认返佣，将在 3 天后自动确认到账并计入佣金余额。
          </p>
          {isWide && <RecordsEntry />}
        </div>
        <div>
          {status === 'fulfilled' && link?.enabled && (
            <XbShareLinksCard link={link} inviteCode={info.inviteCode} />
          )}
          <InviteCodeCard code={info.inviteCode} />
          <CommissionFlow />
          {!isWide && <RecordsEntry />}
        </div>
      </div>
    </XbScrollView>
  );
}

function Statistics({ info }: { info: XbInviteInfo }) {
  // The labels double as React keys, so they must differ from each other. The two amounts have no
  // unit because formatYuan already writes the currency sign; the plain numbers get theirs in
  // smaller type.
  const tiles = [
    { icon: usersIcon, label: '已注册用户', value: info.registeredUsers, unit: '人' },
    { icon: pendingIcon, label: '确认中佣金', value: formatYuan(info.pendingCommissionYuan) },
    { icon: totalIcon, label: '累计获得佣金', value: formatYuan(info.totalCommissionYuan) },
    { icon: rateIcon, label: '返佣比例', value: info.commissionRatePercent, unit: '%' },
  ];
  return (
    <div className={css.tiles}>
      {tiles.map(({ icon, label, value, unit }) => (
        <XbCard key={label} padding="13px 12px">
          <dl>
            <dt>
              <Icon svg={icon} size={16} />
              <span>{label}</span>
            </dt>
            <dd>
              <XbFitText>
                {value}
                {unit && <small>{unit}</small>}
              </XbFitText>
            </dd>
          </dl>
        </XbCard>
      ))}
    </div>
  );
}

function RecordsEntry() {
  const navigator = useNavigator();
  // The promise of pushXbPage is dropped on purpose: nothing here has to be reloaded when the user
  // comes back, unlike in the list of orders.
  const open = () => void pushXbPage(navigator, <CommissionRecordsPage />);
  return (
    <section>
      <XbGroupLabel text="返佣记录" />
      <XbListCard>
        <XbListRow icon={receiptIcon} title="查看返佣记录" onPressed={open} />
      </XbListCard>
    </section>
  );
}
