/** The home tab in its narrow and wide layout. */
import publicIcon from '@material-design-icons/svg/filled/public.svg?raw';
import tuneIcon from '@material-design-icons/svg/filled/tune.svg?raw';
import lanIcon from '@material-design-icons/svg/outlined/lan.svg?raw';
import personIcon from '@material-design-icons/svg/round/person.svg?raw';
import ethernetIcon from '@material-design-icons/svg/round/settings_ethernet.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { useEffect, type ReactNode } from 'react';
import { Icon } from '../../../widgets/Icon.tsx';
import { xboardConfig } from '../../config.ts';
import { XbNoticePill } from '../../pages/notices/XbNoticePill.tsx';
import { authStateProvider } from '../../state.ts';
import { XbModeAdapter } from '../core-adapters.ts';
import type { TabProps } from '../tab-props.ts';
import { useTabLayout, XbContentHeader } from '../XbContentHeader.tsx';
import { HelpButton } from './HelpButton.tsx';
import { HomeBanner } from './HomeBanner.tsx';
import { TakeoverOptions } from './TakeoverOptions.tsx';
import { XbConnectOrb } from './XbConnectOrb.tsx';
import { XbExpiryCard } from './XbExpiryCard.tsx';
import { XbIpCard } from './XbIpCard.tsx';
import { XbLineCard } from './XbLineCard.tsx';
import { XbModeSegment } from './XbModeSegment.tsx';
import { XbSpeedCard } from './XbSpeedCard.tsx';
import css from './HomeTab.module.css';

/**
 * Both layouts take the tab's own props with the guest flag added, so HomeTab works the flag out
 * once and the two trees cannot disagree on it.
 */
type LayoutProps = TabProps & { isGuest: boolean };

/**
 * Reads sign-in state, available width and proxy mode, then hands over to one of two separate
 * trees. Because those are different component types, crossing the width limit unmounts one and
 * mounts the other: local state below, such as the orb's last tap time, starts afresh, while
 * whatever lives in atoms survives.
 */
export function HomeTab(props: TabProps) {
  // Every state other than 'authenticated' counts as guest, so a further auth state would get the
  // guest view without a change here.
  const isGuest = useAtomValue(authStateProvider) !== 'authenticated';
  const { isWide, maxWidth } = useTabLayout();
  const isDirect = useAtomValue(XbModeAdapter.isDirect);
  const setMode = useSetAtom(XbModeAdapter.mode);
  // The mode buttons on this tab offer only smart and global, so direct mode would have no button
  // to stand for it. The effect runs after a render that saw isDirect, and again each time it
  // turns true while the tab is mounted.
  useEffect(() => {
    if (isDirect) setMode('smart');
  }, [isDirect, setMode]);
  return isWide ? (
    <WideHome {...props} isGuest={isGuest} maxWidth={maxWidth} />
  ) : (
    <NarrowHome {...props} isGuest={isGuest} />
  );
}

/**
 * One column in reading order. The line card is left out for a guest, and a hint under the orb
 * takes its share of the explaining. The takeover switches appear only in the wide layout.
 */
function NarrowHome(props: LayoutProps) {
  const { isGuest, onOpenNodes, onOpenUpdate } = props;
  return (
    <div className={css.narrow}>
      <header className={css.header}>
        <h1>{xboardConfig().brandName}</h1>
        <XbNoticePill />
        <UpdatePill onPressed={onOpenUpdate} />
      </header>
      <Banner {...props} isCompact={false} />
      <div className={css.stage}>
        <XbConnectOrb isGuest={isGuest} />
        {isGuest && <p className={css.hint}>登录后开启加密保护</p>}
      </div>
      <XbSpeedCard isGuest={isGuest} />
      {!isGuest && <XbLineCard onOpenNodes={onOpenNodes} />}
      <section>
        <div className={css.heading}>
          <h2>代理模式</h2>
          <HelpButton topic="mode" />
        </div>
        <XbModeSegment isGuest={isGuest} />
      </section>
      <XbIpCard />
    </div>
  );
}

/**
 * The header is a sibling of the scroller and not a child, so it is no part of the scrolled
 * content. The banner comes before the two columns and spans them; orb and speed fill the first,
 * InfoCards the second. maxWidth is an inline style because useTabLayout supplies it at run time.
 */
function WideHome(props: LayoutProps & { maxWidth: number }) {
  const { isGuest, maxWidth, onOpenNodes, onOpenUpdate } = props;
  return (
    <div className={css.wide}>
      <XbContentHeader
        title="首页"
        accessory={<XbNoticePill isLarge />}
        trailing={<UpdatePill onPressed={onOpenUpdate} isLarge />}
      />
      <div className={css.scroller}>
        <div className={css.column} style={{ maxWidth }}>
          <Banner {...props} isCompact />
          <div className={css.columns}>
            <div className={css.column}>
              <div className={css.hero}>
                <XbConnectOrb isGuest={isGuest} isLarge />
              </div>
              <XbSpeedCard isGuest={isGuest} isLarge />
            </div>
            <InfoCards isGuest={isGuest} onOpenNodes={onOpenNodes} />
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * The line and IP cards are passed isEmbedded, which drops their own card look, since InfoCard
 * already draws the frame and heading; without it there would be a card inside a card. A guest
 * gets three cards, a signed-in user four.
 */
function InfoCards({ isGuest, onOpenNodes }: Pick<LayoutProps, 'isGuest' | 'onOpenNodes'>) {
  return (
    <div className={css.column}>
      {!isGuest && (
        <InfoCard icon={lanIcon} title="当前线路">
          <XbLineCard isEmbedded onOpenNodes={onOpenNodes} />
        </InfoCard>
      )}
      <InfoCard icon={tuneIcon} title="代理模式" help={<HelpButton topic="mode" />}>
        <XbModeSegment isGuest={isGuest} />
      </InfoCard>
      <InfoCard icon={publicIcon} title="出口信息">
        <XbIpCard isEmbedded />
      </InfoCard>
      <InfoCard icon={ethernetIcon} title="网络接管方式" help={<HelpButton topic="takeover" />}>
        <TakeoverOptions />
      </InfoCard>
    </div>
  );
}

/**
 * The icon is the raw SVG text that the ?raw imports deliver, not a URL. Help is optional and
 * shares the heading row, so a card without it needs no placeholder.
 */
function InfoCard(props: { icon: string; title: string; help?: ReactNode; children: ReactNode }) {
  return (
    <section className={css.card}>
      <div className={css.heading}>
        <Icon svg={props.icon} size={16} />
        <h2>{props.title}</h2>
        {props.help}
      </div>
      {props.children}
    </section>
  );
}

/**
 * A guest is asked to sign in; a signed-in user gets the expiry card instead, which renders
 * nothing when there is no warning. The two share one slot, so at most one banner shows and its
 * button leads either to onLogin or to onGoToMine.
 */
function Banner({ isGuest, isCompact, onLogin, onGoToMine }: LayoutProps & { isCompact: boolean }) {
  if (!isGuest) return <XbExpiryCard isCompact={isCompact} onRenew={onGoToMine} />;
  return (
    <HomeBanner
      tint="var(--primary)"
      icon={personIcon}
      title="登录解锁全部功能"
      subtitle="未登录 · 登录后即可连接"
      action="登录"
      isCompact={isCompact}
      onPressed={onLogin}
    />
  );
}

/**
 * The handler doubles as the flag: undefined means that there is no update to offer, and the pill
 * disappears. For the size, false becomes undefined because React would write data-large="false",
 * and a selector that tests only for the attribute would still match it.
 */
function UpdatePill({ onPressed, isLarge }: { onPressed: (() => void) | undefined; isLarge?: boolean }) {
  if (!onPressed) return null;
  return (
    <button type="button" className={css.update} data-large={isLarge || undefined} onClick={onPressed}>
      <span>🎉 有新版本啦</span>
    </button>
  );
}
