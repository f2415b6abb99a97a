/** The page shared by connections, requests and logs: a long list with text search and keyword filters. */
import blockIcon from '@material-design-icons/svg/filled/block.svg?raw';
import toTopIcon from '@material-design-icons/svg/filled/vertical_align_top.svg?raw';
import { useMemo, useState, type ComponentProps, type ReactNode } from 'react';
import { Virtualizer } from 'virtua';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import {
  CommonFloatingActionButton,
  FloatingButtonExtended,
} from '../../widgets/control/CommonFloatingActionButton.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { ScrollToEndBox } from '../../widgets/list/ScrollToEndBox.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import css from './ActivityPage.module.css';

/**
 * Adds the page's own parts to the list properties, which are passed on unchanged to whichever of
 * the two list components is shown.
 */
interface ActivityPageProps<T> extends ListProps<T> {
  /** Also used in the empty-state text. */
  title: string;
  /**
   * Derived from the props of `NullStatus`, so a picture name that the component doesn't know
   * fails to compile. `NonNullable` makes the picture mandatory here.
   */
  picture: NonNullable<ComponentProps<typeof NullStatus>['picture']>;
  actions?: ReactNode;
  /**
   * Runs during rendering and is memoized by identity, so pass a function that stays the same
   * between renders. An inline one would filter the whole list again each time.
   */
  filter: (items: readonly T[], keywords: readonly string[], query: string) => readonly T[];
  /** For items ordered oldest first: shows the newest on top and auto-scrolls to it until the user scrolls. */
  isFollowed?: boolean;
}

interface ListProps<T> {
  items: readonly T[];
  /**
   * Must give an item the same key at every render and no two items the same key, or React mixes
   * up the rows.
   */
  keyOf: (item: T) => string | number;
  children: (item: T) => ReactNode;
}

/**
 * The declared type lets `useState` infer `readonly string[]`. A bare `[]` there would infer an
 * array that accepts no strings.
 */
const noKeywords: readonly string[] = [];

export function ActivityPage<T>(props: ActivityPageProps<T>) {
  const { title, picture, actions, items, keyOf, filter, isFollowed = false, children } = props;
  const texts = useAppLocalizations();
  const [query, setQuery] = useState('');
  const [keywords, setKeywords] = useState(noKeywords);
  // The prop gives only the initial value. Afterwards the button toggles the state, and
  // `ScrollToEndBox` turns it off through `onStopped`.
  const [isFollowing, setFollowing] = useState(isFollowed);
  // Toggling the follow state renders the page again but reuses this result, because none of the
  // four dependencies has changed.
  const shown = useMemo(() => filter(items, keywords, query), [filter, items, keywords, query]);
  const list = { items: shown, keyOf, children };
  return (
    <CommonScaffold
      title={title}
      actions={actions}
      searchState={{ onSearch: setQuery }}
      onKeywordsUpdate={setKeywords}
      floatingActionButton={
        isFollowed && <FollowButton isFollowing={isFollowing} onPressed={() => setFollowing(!isFollowing)} />
      }
    >
      {shown.length === 0 ? (
        <NullStatus picture={picture} label={texts.nullTip(title)} />
      ) : isFollowed ? (
        <ScrollToEndBox {...list} isFollowing={isFollowing} onStopped={() => setFollowing(false)} />
      ) : (
        <List {...list} />
      )}
    </CommonScaffold>
  );
}

/**
 * The list for items that aren't followed. `Virtualizer` mounts only the rows near the viewport
 * and takes its parent element, the `div`, as the scroller. `tabIndex` makes that `div` focusable,
 * so the list can be scrolled with the keyboard.
 */
function List<T>({ items, keyOf, children }: ListProps<T>) {
  return (
    <div className={css.list} tabIndex={0}>
      <Virtualizer as="ul" item="li" data={items}>
        {(item) => (
          <div key={keyOf(item)} className={css.entry}>
            {children(item)}
          </div>
        )}
      </Virtualizer>
    </div>
  );
}

/**
 * Shows the action that a press would have, not the current state. Both variants call the same
 * handler, which toggles, and the boolean passed as `id` differs between them.
 */
function FollowButton({ isFollowing, onPressed }: { isFollowing: boolean; onPressed: () => void }) {
  const texts = useAppLocalizations();
  return (
    <FloatingButtonExtended value={false}>
      <FadeBox id={isFollowing} kind="rotationScale">
        {isFollowing ? (
          <CommonFloatingActionButton icon={blockIcon} label={texts.stopFollowing} onPressed={onPressed} />
        ) : (
          <CommonFloatingActionButton icon={toTopIcon} label={texts.followNewest} onPressed={onPressed} />
        )}
      </FadeBox>
    </FloatingButtonExtended>
  );
}
