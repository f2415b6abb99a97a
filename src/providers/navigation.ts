/** The current page, and the pages listed in the bar, the rail and the tools page. */
import { derived, holder } from '../common/atoms.ts';
import { navigationItems, type PageLabel } from '../models/navigation-item.ts';
import { profilesProvider } from './database/profiles.ts';
import { currentGroupsStateProvider } from './proxies-view.ts';
import { initProvider } from './running.ts';
import { appSettingProvider } from './settings.ts';
import { isMobileViewProvider, viewModeProvider } from './view.ts';

export const currentPageLabelProvider = holder<PageLabel>('dashboard');

/** Until the core has reported its groups, assume that a stored profile has some. */
const hasProxiesProvider = derived((get) =>
  get(initProvider) ? get(currentGroupsStateProvider).length > 0 : get(profilesProvider).length > 0,
);

const itemsProvider = derived((get) =>
  navigationItems({ hasProxies: get(hasProxiesProvider), openLogs: get(appSettingProvider).openLogs }),
);

export const navigationStateProvider = derived((get) => {
  const mode = get(isMobileViewProvider) ? 'mobile' : 'desktop';
  const items = get(itemsProvider).filter(({ modes }) => modes.includes(mode));
  const pageLabel = get(currentPageLabelProvider);
  return {
    pageLabel,
    navigationItems: items,
    viewMode: get(viewModeProvider),
    /** Falls back to the first page if the current one is not listed. */
    currentIndex: Math.max(0, items.findIndex(({ label }) => label === pageLabel)), // prettier-ignore
  };
});

/** The pages that are not in the bar or the rail. */
export const moreToolsSelectorStateProvider = derived((get) =>
  get(itemsProvider).filter(
    ({ modes }) => modes.includes('more') && (get(isMobileViewProvider) || !modes.includes('desktop')),
  ),
);
