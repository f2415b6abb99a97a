/** Frame of every page: app bar with search, progress bar, keyword chips, content, floating button. */
import searchIcon from '@material-design-icons/svg/filled/search.svg?raw';
import {
  createContext,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type ReactNode,
  type UIEvent,
} from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../control/Button.tsx';
import { CommonChip } from '../control/CommonChip.tsx';
import { FloatingButtonExtended } from '../control/CommonFloatingActionButton.tsx';
import { ProgressBar } from '../status/CommonCircleLoading.tsx';
import { AppBar, SearchBar } from './AppBar.tsx';
import { useSheet } from './sheets.tsx';
import css from './CommonScaffold.module.css';

/** Enables search on the page. */
export interface AppBarSearchState {
  /**
   * Called with each new text. An empty string means no filter, and is also sent when a running
   * search is exited.
   */
  onSearch: (text: string) => void;
  /** If false, there is no search button; start a search with `clearSearchQuery`. */
  autoAddSearch?: boolean;
}

interface CommonScaffoldProps {
  title?: string;
  /** Replaces the default app bar. */
  appBar?: ReactNode;
  actions?: ReactNode;
  isLoading?: boolean;
  searchState?: AppBarSearchState | undefined;
  /** Called with the filter keywords on mount (an empty list) and after every change. */
  onKeywordsUpdate?: ((keywords: readonly string[]) => void) | undefined;
  floatingActionButton?: ReactNode;
  children: ReactNode;
}

interface Scaffold {
  /**
   * A keyword that is already in the list is ignored.
   */
  addKeyword: (keyword: string) => void;
  /** Starts a search. */
  clearSearchQuery: () => void;
  /**
   * Has no effect, and reports nothing, while no search is running.
   */
  exitSearching: () => void;
}

const ScaffoldContext = createContext<Scaffold | undefined>(undefined);

/** Returns the enclosing scaffold, or undefined if there is none. */
export const useScaffold = () => useContext(ScaffoldContext);

/**
 * Holds the search and keyword state and shares the means to change them with descendants through
 * the context. A given `appBar` hides the search field and button, but a search started through
 * the context still runs.
 */
export function CommonScaffold(props: CommonScaffoldProps) {
  const { title, appBar, actions, isLoading, searchState, floatingActionButton, children } = props;
  const search = useSearch(searchState);
  const [keywords, setKeywords] = useKeywords(props.onKeywordsUpdate);
  const { start, exit } = search;
  // `setKeywords`, `start` and `exit` keep their identity, so this value does too. Components that
  // read the context are therefore not rendered again for each typed letter or changed keyword.
  const scaffold = useMemo(
    () => ({
      // Returning the same list for a duplicate leaves the state unchanged, so `onKeywordsUpdate`
      // is not called again. It also keeps the keywords unique, which the chips need because they
      // use them as keys.
      addKeyword: (keyword: string) =>
        setKeywords((list) => (list.includes(keyword) ? list : [...list, keyword])),
      clearSearchQuery: start,
      exitSearching: exit,
    }),
    [setKeywords, start, exit],
  );
  return (
    <ScaffoldContext value={scaffold}>
      <div className={css.page}>
        <div className={css.top}>
          {appBar ??
            (search.isActive ? (
              <SearchBar text={search.text} onChanged={search.change} onClear={search.clear} onExit={exit} />
            ) : (
              <AppBar
                title={title}
                actions={
                  <>
                    {search.button}
                    {actions}
                  </>
                }
              />
            ))}
          {isLoading && (
            <div className={css.progress}>
              <ProgressBar />
            </div>
          )}
        </div>
        {keywords.length > 0 && (
          <div className={css.keywords}>
            {keywords.map((keyword) => (
              <CommonChip
                key={keyword}
                type="delete"
                label={keyword}
                onPressed={() => setKeywords(keywords.filter((other) => other !== keyword))}
              />
            ))}
          </div>
        )}
        <Body floatingActionButton={floatingActionButton}>{children}</Body>
      </div>
    </ScaffoldContext>
  );
}

/**
 * `text` has three meanings: undefined is no search, an empty string is an open but empty field,
 * and anything else is a query.
 */
function useSearch(state: AppBarSearchState | undefined) {
  const texts = useAppLocalizations();
  const [text, setText] = useState<string>();
  const onSearch = useLatest(state?.onSearch);
  const latestText = useLatest(text);
  // The initializer runs once, which gives the functions a fixed identity. They would otherwise be
  // stuck with the callback and text of the first render, so they read both through refs.
  const [{ start, exit, change }] = useState(() => {
    const change = (next: string) => {
      setText(next);
      onSearch.current?.(next);
    };
    return {
      change,
      // A search that is already running keeps its text. Starting does not call `onSearch`, as
      // there is no query yet.
      start: () => setText((now) => now ?? ''),
      exit: () => {
        // `exitSearching` can be called at any time, so without this check the page would be told
        // about a cleared query when there was none.
        if (latestText.current === undefined) return;
        setText(undefined);
        onSearch.current?.('');
      },
    };
  });
  // If the page withdraws its `searchState` while text is present, the normal app bar returns and
  // the back guard is switched off.
  const isActive = text !== undefined && state !== undefined;
  useBackGuard(() => {
    exit();
    return false;
  }, isActive);
  return {
    isActive,
    text: text ?? '',
    start,
    change,
    exit,
    // With "abc" in the field, the first press stores and reports an empty string. The second
    // press finds the text empty and leaves search mode directly, so the empty query is not
    // reported twice.
    clear: () => (text ? change('') : setText(undefined)),
    button: state && state.autoAddSearch !== false && (
      <IconButton icon={searchIcon} label={texts.search} onPressed={start} />
    ),
  };
}

/**
 * The effect depends on the list and not on the callback, so a parent that passes a new function
 * on each render does not trigger extra calls.
 */
function useKeywords(onUpdate: ((keywords: readonly string[]) => void) | undefined) {
  const state = useState<readonly string[]>([]);
  const [keywords] = state;
  const latest = useLatest(onUpdate);
  useEffect(() => latest.current?.(keywords), [latest, keywords]);
  return state;
}

/**
 * The ref is updated in a layout effect after every commit, which is before the ordinary effect in
 * `useKeywords` reads it. `void` matters: the stored value can itself be a function, and React
 * would take a returned function as the effect's cleanup.
 */
function useLatest<T>(value: T) {
  const latest = useRef(value);
  useLayoutEffect(() => void (latest.current = value));
  return latest;
}

function Body({
  floatingActionButton,
  children,
}: Pick<CommonScaffoldProps, 'floatingActionButton' | 'children'>) {
  // A sheet uses a plain `div`, so that it adds no second main landmark beside that of the page.
  // The constant hides the global `Element` only as a value; as a type, the name still means the
  // DOM element.
  const Element = useSheet().type === 'page' ? 'main' : 'div';
  const [isExtended, setIsExtended] = useState(true);
  // One offset per scrolling element, as the content can hold several lists, for example in tabs.
  // With a single shared offset, changing from one list to another would look like a scroll. The
  // weak map lets removed elements be freed.
  const offsets = useRef(new WeakMap<Element, number>());
  const followScroll = ({ target }: UIEvent) => {
    const list = target as Element;
    const moved = list.scrollTop - (offsets.current.get(list) ?? 0);
    offsets.current.set(list, list.scrollTop);
    // Going from 0 to 120 gives 120 and collapses the button; going back to 90 gives -30 and
    // extends it. A sideways scroll gives 0 and must leave the button as it is.
    if (moved !== 0) setIsExtended(moved < 0);
  };
  return (
    <Element className={css.body} onScrollCapture={floatingActionButton ? followScroll : undefined}>
      {children}
      {floatingActionButton && (
        <div className={css.floating}>
          <FloatingButtonExtended value={isExtended}>{floatingActionButton}</FloatingButtonExtended>
        </div>
      )}
    </Element>
  );
}
