/** The rail beside the content on wide screens: brand, destinations, account and version. */
import chevronIcon from '@material-design-icons/svg/round/chevron_right.svg?raw';
import clockIcon from '@material-design-icons/svg/round/schedule.svg?raw';
import { useAtom, useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { now, type DateTime } from '../../../values/time.ts';
import { useRailWidth } from '../../views/home/use-rail-width.ts';
import { Icon } from '../../widgets/Icon.tsx';
import { versionTexts, xboardConfig } from '../config.ts';
import { userProfileProvider } from '../panel/account-data.ts';
import type { XbDomainSubscription } from '../panel/models.ts';
import { authStateProvider } from '../state.ts';
import { formatXbDate, remainingText, usedFraction } from '../util/format.ts';
import { XbErrorBoundary } from '../widgets/XbErrorBoundary.tsx';
import type { DestinationChoice } from './XbBottomBar.tsx';
import css from './XbNavRail.module.css';

/**
 * The shell places the rail outside its own navigator, so it stays usable while a page is open
 * beside it. That is why a tap on the current item must still reach `onSelected`: it closes those
 * pages.
 */
export function XbNavRail({ destinations, current, onSelected }: DestinationChoice) {
  // Any state but 'authenticated' gets the chip that invites to sign in, so `AccountChip` and its
  // profile atom are mounted only with a session.
  const isSignedIn = useAtomValue(authStateProvider) === 'authenticated';
  const openAccount = () => onSelected('mine');
  return (
    <nav className={css.rail} ref={useRailWidth()}>
      <div className={css.brand}>
        <img src="/icon.svg" alt="" />
        <span className={css.line}>{xboardConfig().brandName}</span>
      </div>
      {destinations.map(({ id, label, icon, selectedIcon }) => (
        <button
          key={id}
          type="button"
          className={css.item}
          aria-current={id === current ? 'page' : undefined}
          onClick={() => onSelected(id)}
        >
          <Icon svg={id === current ? selectedIcon : icon} size={22} />
          {label}
        </button>
      ))}
      <div className={css.account}>
        <XbErrorBoundary label="账号信息">
          {isSignedIn ? (
            <AccountChip onPressed={openAccount} />
          ) : (
            <Chip title="未登录" subtitle="点击登录 / 注册" onPressed={openAccount} />
          )}
        </XbErrorBoundary>
      </div>
      <p className={css.version}>
        {versionTexts.app}
        <br />
        内核 {versionTexts.core}
      </p>
    </nav>
  );
}

/**
 * The order of the checks matters: a failure is shown even if an older value is still at hand, and
 * the loading text appears only while there is no value.
 */
function AccountChip({ onPressed }: { onPressed: () => void }) {
  const [{ status, value }, reload] = useAtom(userProfileProvider);
  if (status === 'rejected') {
    // The reload is not awaited, so the account tab opens at once, whatever the outcome of the
    // request.
    const retry = () => {
      void reload();
      onPressed();
    };
    return <Chip title="账号信息" subtitle="点击重新加载" onPressed={retry} />;
  }
  // Tests the value and not the status, so a value that remains during a reload stays on show.
  if (!value) return <Chip title="加载中…" subtitle="正在同步账号信息" onPressed={onPressed} />;
  return (
    <Chip title={value.planName ?? '未订阅套餐'} subtitle={value.email} onPressed={onPressed}>
      <Traffic subscription={value} />
      {value.expiredAt && <Expiry expiry={value.expiredAt} />}
    </Chip>
  );
}

interface ChipProps {
  title: string;
  subtitle: string;
  onPressed: () => void;
  children?: ReactNode;
}

/**
 * The whole chip is one button, so `children` must be inline content without controls of its own.
 * `Traffic` and `Expiry` consist of spans for this reason.
 */
function Chip({ title, subtitle, onPressed, children }: ChipProps) {
  return (
    <button type="button" className={css.chip} onClick={onPressed}>
      <span className={css.heading}>
        <strong className={css.line}>{title}</strong>
        <span className={css.line}>{subtitle}</span>
        <Icon svg={chevronIcon} size={18} />
      </span>
      {children}
    </button>
  );
}

/**
 * The text is rounded but the bar gets the exact fraction: a share of 0.256 reads 26%, while
 * `--share` stays 0.256.
 */
function Traffic({ subscription }: { subscription: XbDomainSubscription }) {
  const share = usedFraction(subscription);
  return (
    <span>
      <span className={css.pair}>
        <span>流量</span>
        <span>已用 {Math.round(share * 100)}%</span>
      </span>
      <span className={css.bar} style={{ '--share': share }} />
    </span>
  );
}

/**
 * Rendered only if the subscription has an expiry date. The moment of expiry itself already counts
 * as expired. `|| undefined` drops the attribute when false; React would otherwise write
 * `data-expired="false"`, which a plain `[data-expired]` selector matches too.
 */
function Expiry({ expiry }: { expiry: DateTime }) {
  const isExpired = expiry.us <= now().us;
  return (
    <span className={css.pair}>
      <span className={css.status} data-expired={isExpired || undefined}>
        <Icon svg={clockIcon} size={13} />
        {isExpired ? '已过期' : remainingText(expiry)}
      </span>
      <span>{formatXbDate({ ...expiry, utc: false }).slice(-5)} 到期</span>
    </span>
  );
}
