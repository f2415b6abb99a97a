/** The base home screen: one page at a time, with a bar below or a rail beside it. */
import menuIcon from '@material-design-icons/svg/filled/menu.svg?raw';
import { useAtom, useAtomValue, useSetAtom } from 'jotai';
import { Suspense } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { currentPageLabelProvider, navigationStateProvider } from '../../providers/navigation.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { isMobileViewProvider } from '../../providers/view.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import css from './HomePage.module.css';
import { HomePages } from './HomePages.tsx';
import { pages } from './pages.ts';
import { useRailWidth } from './use-rail-width.ts';

/**
 * Chooses the layout: a rail before the page area, or a bar after it on mobile, never both.
 * HomePages gets its items and index from the same state that Destinations reads, so the
 * highlighted button and the page agree. Suspense wraps only the page area, so a page that is
 * still loading does not take the rail or bar away.
 */
export function HomePage() {
  const isMobile = useAtomValue(isMobileViewProvider);
  const { navigationItems, currentIndex } = useAtomValue(navigationStateProvider);
  // React would write `false` as data-rail="false", which a selector for the bare attribute still
  // matches; undefined leaves the attribute out.
  return (
    <div className={css.home} data-rail={!isMobile || undefined}>
      {isMobile ? null : <Rail />}
      <div className={css.area}>
        <Suspense>
          <HomePages items={navigationItems} currentIndex={currentIndex} />
        </Suspense>
      </div>
      {isMobile ? <Destinations className={css.bar} areLabelsShown /> : null}
    </div>
  );
}

/**
 * useRailWidth publishes the rail's width while it is mounted. Switching to the mobile layout
 * unmounts the rail, which resets that width to 0.
 */
function Rail() {
  // The update spreads the setting it is handed and replaces only showLabel, so the other app
  // settings survive a toggle.
  const [{ showLabel }, setSetting] = useAtom(appSettingProvider);
  const texts = useAppLocalizations();
  return (
    <div className={css.rail} ref={useRailWidth()}>
      <span className={css.appIcon}>
        <img src="/icon.svg" alt="" />
      </span>
      <Destinations className={css.destinations} areLabelsShown={showLabel} />
      <IconButton
        icon={menuIcon}
        label={texts.showLabels}
        aria-pressed={showLabel}
        onPressed={() => setSetting((setting) => ({ ...setting, showLabel: !showLabel }))}
      />
    </div>
  );
}

/**
 * Shared by the rail and the bar. A press stores the page's label instead of its index, so adding
 * or removing items cannot make a button point to another page.
 */
function Destinations({
  className,
  areLabelsShown,
}: {
  className: string | undefined;
  /**
   * Without visible labels the name moves to the tooltip; aria-label names the button in both
   * cases, so assistive technology is unaffected.
   */
  areLabelsShown: boolean;
}) {
  const { navigationItems, currentIndex } = useAtomValue(navigationStateProvider);
  const setPage = useSetAtom(currentPageLabelProvider);
  const texts = useAppLocalizations();
  return (
    <nav className={className}>
      {navigationItems.map(({ label }, index) => (
        <button
          key={label}
          className={css.destination}
          aria-current={index === currentIndex ? 'page' : undefined}
          aria-label={texts[label]}
          title={areLabelsShown ? undefined : texts[label]}
          onClick={() => setPage(label)}
        >
          <span className={css.indicator}>
            <Icon svg={pages[label].icon} />
          </span>
          {areLabelsShown ? <span className={css.label}>{texts[label]}</span> : null}
        </button>
      ))}
    </nav>
  );
}
