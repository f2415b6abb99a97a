/** A tab for each group, over a grid of its proxies. */
import rightIcon from '@material-design-icons/svg/filled/chevron_right.svg?raw';
import downIcon from '@material-design-icons/svg/filled/expand_more.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useEffect, useImperativeHandle, useMemo, useRef, type Ref } from 'react';
import { proxiesActionProvider } from '../../actions/proxies-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Group } from '../../models/proxies.ts';
import { selectedProxyNameProvider } from '../../providers/proxies.ts';
import { shownGroupProvider, shownGroupsProvider } from '../../providers/proxies-view.ts';
import { isMobileViewProvider } from '../../providers/view.ts';
import { SettingTextCard } from '../../widgets/card/CommonCard.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { useSheet, useShowSheet } from '../../widgets/page/sheets.tsx';
import { TabPages } from '../../widgets/page/TabPages.tsx';
import { getCardsHeight, getScrollToSelectedOffset } from './layout.ts';
import { ProxyRows, useCards } from './ProxyRows.tsx';
import { useLongList } from './use-long-list.ts';
import css from './ProxiesTabView.module.css';

/**
 * Shows one group at a time under a row of tabs. A tab or an entry of the group sheet only reports
 * a name to the proxies action; the open page then follows from `shownGroupProvider`, so both ways
 * of choosing stay in step. The open page hands its scroll function up through `ref`, for a button
 * that lives outside this view.
 */
export interface ProxyGrid {
  scrollToSelected: () => void;
}

/** `ref` is the grid of the open tab. */
export function ProxiesTabView({ ref }: { ref: Ref<ProxyGrid> }) {
  const texts = useAppLocalizations();
  const showSheet = useShowSheet();
  const isMobile = useAtomValue(isMobileViewProvider);
  const groups = useAtomValue(shownGroupsProvider);
  const shown = useAtomValue(shownGroupProvider)?.name;
  const proxies = useAtomValue(proxiesActionProvider);
  // Keeps the same array until the groups change, so other re-renders don't hand `TabPages` new
  // tabs.
  const tabs = useMemo(() => groups.map((group) => ({ id: group.name, title: group.name, group })), [groups]);
  // If the current group is gone, the group shown instead becomes the current one. Not on mount: right after a profile
  // switch, the groups are still those of the old profile.
  useWhenChanged(groups.map(({ name }) => name).join('\n'), () => {
    // The names are compared as one joined string, so new group objects with the same names in the
    // same order don't count as a change. Without a shown group, the stored name is left alone.
    if (shown) proxies.updateCurrentGroupName(shown);
  });

  // Only the page of the shown group receives `ref`. If other pages are mounted too, they can't
  // overwrite it with their own grid.
  return (
    <TabPages
      tabs={tabs}
      value={shown}
      onChanged={(name) => proxies.updateCurrentGroupName(name)}
      more={
        <IconButton
          icon={isMobile ? downIcon : rightIcon}
          label={texts.proxyGroup}
          isCompact
          onPressed={() => void showSheet(<GroupChooser />)}
        />
      }
    >
      {({ id, group }) => <ProxyGroupView key={id} group={group} ref={id === shown ? ref : undefined} />}
    </TabPages>
  );
}

/** Calls `onChanged` when `value` changes, but not on mount or when a hidden page is shown again. */
function useWhenChanged(value: string, onChanged: () => void) {
  // Starts out as the first value, so the first run of the effect finds no difference. The effect
  // has no dependency list: it runs after each render and so calls the latest `onChanged`. The ref
  // outlives a hidden phase, in which effects are torn down and later run again.
  const last = useRef(value);
  useEffect(() => {
    if (last.current !== value) onChanged();
    last.current = value;
  });
}

/**
 * Reads the groups itself instead of taking them as props, so an open sheet follows changes to
 * them.
 */
function GroupChooser() {
  const texts = useAppLocalizations();
  const sheet = useSheet();
  const groups = useAtomValue(shownGroupsProvider);
  const shown = useAtomValue(shownGroupProvider);
  const proxies = useAtomValue(proxiesActionProvider);
  const choose = (name: string) => {
    proxies.updateCurrentGroupName(name);
    sheet.close();
  };
  return (
    <AdaptiveSheetScaffold title={texts.proxyGroup}>
      <div className={css.groups}>
        {groups.map(({ name }) => (
          <div key={name}>
            <SettingTextCard text={name} isSelected={name === shown?.name} onPressed={() => choose(name)} />
          </div>
        ))}
      </div>
    </AdaptiveSheetScaffold>
  );
}

function ProxyGroupView({ group, ref }: { group: Group; ref: Ref<ProxyGrid> | undefined }) {
  const store = useStore();
  const cards = useCards();
  const list = useLongList(group.name);
  // Without a dependency list the handle is rebuilt on each render, so it works with the current
  // group, card measures and scroller.
  useImperativeHandle(ref, () => ({
    scrollToSelected() {
      const selected = store.get(selectedProxyNameProvider(group.name));
      const top = getScrollToSelectedOffset(group, selected, cards) + 8;
      list.scroller?.scrollTo({ top, behavior: 'smooth' });
    },
  }));
  // The inner box has the height of all cards, although `ProxyRows` draws just a part of them.
  // This gives the scroll bar its true length and lets a scroll reach cards that aren't rendered
  // yet.
  return (
    <div ref={list.ref} className={css.grid}>
      <div style={{ height: getCardsHeight(group.all.length, cards) }}>
        <ProxyRows group={group} part={list.part} />
      </div>
    </div>
  );
}
