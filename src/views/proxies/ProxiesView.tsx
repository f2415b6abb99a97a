/** The proxies of the running profile, as tabs or as one list, with search and settings. */
import adjustIcon from '@material-design-icons/svg/filled/adjust.svg?raw';
import settingsIcon from '@material-design-icons/svg/filled/tune.svg?raw';
import providersIcon from '@material-design-icons/svg/outlined/poll.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { useEffect, useRef, type Ref } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { providersProvider } from '../../providers/proxies.ts';
import { shownGroupProvider } from '../../providers/proxies-view.ts';
import { loadingProvider, queryProvider } from '../../providers/screen-state.ts';
import { proxiesStyleSettingProvider } from '../../providers/settings.ts';
import { useSignalColor } from '../../theme/signal-color.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonPopupMenu } from '../../widgets/control/CommonPopupMenu.tsx';
import { CommonScaffold, useScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { DelayTestButton } from './DelayTestButton.tsx';
import { ProvidersView } from './ProvidersView.tsx';
import { ProxiesListView } from './ProxiesListView.tsx';
import { ProxiesSetting } from './ProxiesSetting.tsx';
import { ProxiesTabView, type ProxyGrid } from './ProxiesTabView.tsx';
import css from './ProxiesView.module.css';

/**
 * Frames the proxies page and chooses its content: tabs, one list, or a placeholder when there is
 * nothing to show. The style setting decides the layout and also which buttons exist, since
 * scrolling to the selected proxy and testing delays are offered here for tabs only. Text typed
 * into the search goes to a query atom, not to the views below as a prop. The one direct link to a
 * view is the `grid` ref.
 */
export function ProxiesView() {
  const texts = useAppLocalizations();
  const isLoading = useAtomValue(loadingProvider('proxies'));
  const hasTabs = useAtomValue(proxiesStyleSettingProvider).type === 'tab';
  const search = useSetAtom(queryProvider('proxies'));
  // Filled by the page of the open tab, far below this component. It is null while no tab is
  // shown, for example when a search finds nothing, and the button then does nothing.
  const grid = useRef<ProxyGrid>(null);
  return (
    <CommonScaffold
      title={texts.proxies}
      isLoading={isLoading}
      searchState={{ onSearch: search }}
      actions={
        <>
          {hasTabs && (
            <IconButton
              icon={adjustIcon}
              label={texts.selected}
              onPressed={() => grid.current?.scrollToSelected()}
            />
          )}
          <Menu />
        </>
      }
      floatingActionButton={hasTabs && <DelayTestButton />}
    >
      <Groups grid={grid} />
    </CommonScaffold>
  );
}

/**
 * A component of its own, so a change of the providers re-renders the menu and not the whole page.
 */
function Menu() {
  const texts = useAppLocalizations();
  const showSheet = useShowSheet();
  const hasProviders = useAtomValue(providersProvider).length > 0;
  const settings = {
    label: texts.settings,
    icon: settingsIcon,
    onPressed: () => void showSheet(<ProxiesSetting />, { isScrollControlled: true }),
  };
  const providers = {
    label: texts.providers,
    icon: providersIcon,
    onPressed: () => void showSheet(<ProvidersView />, { isPage: true }),
  };
  return <CommonPopupMenu items={hasProviders ? [settings, providers] : [settings]} />;
}

function Groups({ grid }: { grid: Ref<ProxyGrid> }) {
  const texts = useAppLocalizations();
  const { type } = useAtomValue(proxiesStyleSettingProvider);
  // True both without any groups and when a search matches none. The tab or list view is unmounted
  // in that case and mounts anew when groups return.
  const isEmpty = useAtomValue(shownGroupProvider) === null;
  // Set once on the container as CSS variables, which the cards inherit, so the colors needn't be
  // worked out for each card.
  const colors = { '--good': useSignalColor('green'), '--slow': useSignalColor('orange') };
  // Called here and not in `ProxiesView`, because `useScaffold` needs a component rendered inside
  // `CommonScaffold`.
  useEndOfSearch();
  return (
    <div className={css.groups} style={colors}>
      {isEmpty && <NullStatus label={texts.nullTip(texts.proxies)} picture="proxy" />}
      {!isEmpty && (type === 'tab' ? <ProxiesTabView ref={grid} /> : <ProxiesListView />)}
    </div>
  );
}

/** Ends the search when the user leaves the page. */
function useEndOfSearch() {
  const exitSearching = useScaffold()?.exitSearching;
  // The effect does nothing itself; it returns `exitSearching` as its cleanup. React also runs the
  // cleanup when the function changes, so the scaffold has to keep it stable, or a search would
  // end in the middle of typing.
  useEffect(() => exitSearching, [exitSearching]);
}
