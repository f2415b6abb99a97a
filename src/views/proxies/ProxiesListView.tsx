/** All groups in one list, each under a collapsible sticky header. */
import { useAtomValue, useStore } from 'jotai';
import { proxiesActionProvider } from '../../actions/proxies-action.ts';
import { toggle } from '../../common/collections.ts';
import type { Group } from '../../models/proxies.ts';
import { unfoldSetProvider } from '../../providers/current-profile.ts';
import { selectedProxyNameProvider } from '../../providers/proxies.ts';
import { shownGroupsProvider } from '../../providers/proxies-view.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { GroupListHeader } from './GroupListHeader.tsx';
import { gap, getHeaderHeight, getScrollToSelectedOffset, listLayout, offsetToShowHeader } from './layout.ts';
import { ProxyRows, useCards } from './ProxyRows.tsx';
import { useLongList } from './use-long-list.ts';
import css from './ProxiesListView.module.css';

/**
 * Lays the groups out by calculation instead of by the browser, so that only the part near the
 * viewport is rendered. `listLayout` gives the top of each group, `useLongList` reports the part
 * to draw, and each section is placed by its offset. Folding and jumping to the selected proxy use
 * the same offsets, so these must agree with the real heights of headers and cards.
 */
export function ProxiesListView() {
  const store = useStore();
  const groups = useAtomValue(shownGroupsProvider);
  const unfolded = useAtomValue(unfoldSetProvider);
  const cards = useCards();
  const { ref, scroller, part } = useLongList('proxies_list');
  const headerHeight = getHeaderHeight(useTheme().textScale);
  const tops = listLayout(groups, unfolded, cards, headerHeight);

  // Scrolls before it toggles, while the content still has its old height. The jump is instant
  // because a smooth scroll would still be running when the list changes its height.
  const fold = (name: string, top: number) => {
    const { scrollTop, clientHeight } = scroller!;
    const view = { top: scrollTop, height: clientHeight };
    scroller!.scrollTo({ top: offsetToShowHeader(top, headerHeight, view), behavior: 'instant' });
    store.get(proxiesActionProvider).updateCurrentUnfoldSet(toggle(unfolded, name));
  };
  // Reads the selection from the store at the time of the press, so the list doesn't re-render
  // whenever a selection changes.
  const scrollToSelected = (group: Group, top: number) => {
    const selected = store.get(selectedProxyNameProvider(group.name));
    scroller!.scrollTo({ top: top + getScrollToSelectedOffset(group, selected, cards), behavior: 'smooth' });
  };
  return (
    <div ref={ref} className={css.list}>
      <div className={css.groups} style={{ height: tops.at(-1), '--header': `${headerHeight}px` }}>
        {groups.map((group, index) => {
          // `tops` has one entry more than there are groups, so `tops[index + 1]` exists for the
          // last group too, and the final entry is the full height.
          const top = tops[index]!;
          const end = tops[index + 1]!;
          if (end < part.from || top > part.to) return null;
          const isUnfolded = unfolded.has(group.name);
          // `ProxyRows` counts from its own first row. For example, with a top of 1000, a header
          // of 70 and a gap of 8, a part from 1500 to 2500 becomes 422 to 1422.
          const rows = top + headerHeight + gap;
          return (
            <section key={group.name} className={css.group} style={{ top, height: end - top }}>
              <div className={css.header}>
                <GroupListHeader
                  group={group}
                  isUnfolded={isUnfolded}
                  onFolded={() => fold(group.name, top)}
                  onScrollToSelected={() => scrollToSelected(group, top)}
                />
              </div>
              {isUnfolded && (
                <ProxyRows group={group} part={{ from: part.from - rows, to: part.to - rows }} />
              )}
            </section>
          );
        })}
      </div>
    </div>
  );
}
