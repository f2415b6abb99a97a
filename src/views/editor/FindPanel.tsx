/** The editor's search panel. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import downIcon from '@material-design-icons/svg/filled/arrow_downward.svg?raw';
import upIcon from '@material-design-icons/svg/filled/arrow_upward.svg?raw';
import {
  closeSearchPanel,
  getSearchQuery,
  openSearchPanel,
  SearchQuery,
  setSearchQuery,
} from '@codemirror/search';
import type { SelectionRange, Text } from '@codemirror/state';
import { runScopeHandlers, type EditorView } from '@codemirror/view';
import { useAtomValue } from 'jotai';
import { useMemo } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { isMobileViewProvider } from '../../providers/view.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import type { Editor } from './editor.ts';
import css from './FindPanel.module.css';

/** Opens the panel. A single-line selection becomes the query. */
export function openFindPanel(view: EditorView): boolean {
  const { state } = view;
  const { from, to } = state.selection.main;
  const selected = state.sliceDoc(from, to);
  // This state predates the opening of the panel, so the options and text are the ones from
  // before. openSearchPanel may put the selection into the query itself.
  const query = getSearchQuery(state);
  openSearchPanel(view);
  // With an empty selection or one across lines, the previous search text stays.
  const text = selected && !selected.includes('\n') ? selected : query.search;
  view.dispatch({ effects: setSearchQuery.of(changed(query, { search: text })) });
  // Tells the keymap that the key was handled, which keeps the browser's own search from opening.
  return true;
}

/**
 * A SearchQuery cannot be modified, so its three settings are copied and the change, spread last,
 * overrides them. The literal flag makes a typed \n mean these two characters and not a line
 * break.
 */
const changed = (
  { search, caseSensitive, regexp }: SearchQuery,
  change: Partial<Pick<SearchQuery, 'search' | 'caseSensitive' | 'regexp'>>,
) => new SearchQuery({ search, caseSensitive, regexp, literal: true, ...change });

/**
 * Offsets into the document; `to` is exclusive.
 */
type Match = Readonly<{ from: number; to: number }>;

/**
 * The panel keeps no state of its own. The query and the selection live in the editor state; every
 * action dispatches to the view, and the resulting snapshot renders the panel again.
 */
export function FindPanel({ editor: { view, state } }: { editor: Editor }) {
  const texts = useAppLocalizations();
  const isCompact = useAtomValue(isMobileViewProvider);
  const query = getSearchQuery(state);
  // Moving the selection gives a new state but the same document and query, so stepping through
  // matches does not search again.
  const matches = useMemo(() => matchesOf(state.doc, query), [state.doc, query]);
  const current = placeOf(state.selection.main, matches);

  const go = (match: Match | undefined) => {
    if (!match) return;
    view.dispatch({ selection: { anchor: match.from, head: match.to }, scrollIntoView: true });
  };
  /** Updates the query and selects the nearest match from the cursor on. */
  const look = (change: Parameters<typeof changed>[1]) => {
    const next = changed(query, change);
    view.dispatch({ effects: setSearchQuery.of(next) });
    // Must search with the new query, as the matches above still belong to the old one. Starting
    // at the selection's beginning keeps the place while typing: with the a at 3 selected,
    // extending the query to ab finds the match at 3 again.
    const found = matchesOf(state.doc, next);
    go(found[placeOf(state.selection.main, found)]);
  };
  const step = (by: number) => () => {
    // If the selection is not exactly a match, `current` is already the next one, so going forward
    // must not skip it.
    const isOnMatch = isSame(state.selection.main, matches[current]);
    // Wraps at both ends. With three matches, 2 + 1 gives 3 % 3 = 0, and 0 - 1 gives -1, which
    // at() reads as the last.
    go(matches.at((isOnMatch || by < 0 ? current + by : current) % matches.length));
  };
  const hasMatches = matches.length > 0;
  return (
    <search
      className={css.panel}
      data-narrow={isCompact || undefined}
      onKeyDown={(event) => {
        // Passes keys pressed in the panel to the editor's key bindings for this scope, for
        // example Escape to close it.
        if (runScopeHandlers(view, event.nativeEvent, 'search-panel')) event.preventDefault();
      }}
    >
      <div className={css.query}>
        <input
          main-field="true"
          className={css.input}
          type="text"
          enterKeyHint="search"
          autoFocus
          autoCapitalize="off"
          autoComplete="off"
          spellCheck={false}
          aria-label={texts.search}
          value={query.search}
          onChange={(event) => look({ search: event.currentTarget.value })}
          onKeyDown={(event) => {
            // During composition, Enter confirms the text of an input method and must not move to
            // another match.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
            event.preventDefault();
            // Keeps Enter from the key handler of the surrounding panel.
            event.stopPropagation();
            if (hasMatches) step(event.shiftKey ? -1 : 1)();
          }}
        />
        <Toggle
          text="Aa"
          label={texts.matchCase}
          isOn={query.caseSensitive}
          onPressed={() => look({ caseSensitive: !query.caseSensitive })}
        />
        <Toggle
          text=".*"
          label={texts.regularExpression}
          isOn={query.regexp}
          onPressed={() => look({ regexp: !query.regexp })}
        />
      </div>
      <output className={css.result}>{hasMatches ? `${current + 1}/${matches.length}` : texts.none}</output>
      <div className={css.buttons}>
        <IconButton
          icon={upIcon}
          label={texts.previousMatch}
          isCompact
          onPressed={hasMatches ? step(-1) : undefined}
        />
        <IconButton
          icon={downIcon}
          label={texts.nextMatch}
          isCompact
          onPressed={hasMatches ? step(1) : undefined}
        />
        <IconButton
          icon={closeIcon}
          label={texts.close}
          isCompact
          type="tonal"
          onPressed={() => void closeSearchPanel(view)}
        />
      </div>
    </search>
  );
}

/** Finds all matches in one pass; the editor's own search is only fast at finding the next one. */
function matchesOf(doc: Text, { search, caseSensitive, regexp, valid }: SearchQuery): Match[] {
  // An empty search or a broken expression such as 'a.?b(' is not valid. The RegExp constructor
  // would throw on the latter.
  if (!valid) return [];
  // Plain text is escaped, so a.b becomes a\.b and finds only a real dot. The u flag below permits
  // escaping just these characters; escaping others, such as a hyphen, would throw.
  const source = regexp ? search : search.replaceAll(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const pattern = new RegExp(source, caseSensitive ? 'gmu' : 'gimu');
  // The text is joined with \n, one character per line break as CodeMirror counts it, so string
  // indexes are document positions. Empty matches, which b* finds in many places, are dropped
  // because they cannot be selected.
  return Array.from(doc.toString().matchAll(pattern), ({ 0: found, index: from }) => ({
    from,
    to: from + found.length,
  })).filter(({ from, to }) => to > from);
}

/** Returns the index of the first match at or after the selection, wrapping around to 0. */
function placeOf({ from }: SelectionRange, matches: readonly Match[]): number {
  // Needs the matches in ascending order. With starts 0, 3 and 6, a selection at 4 gives index 2,
  // and one at 7 finds none, so -1 becomes 0. An empty list also gives 0.
  return Math.max(
    0,
    matches.findIndex((match) => match.from >= from),
  );
}

const isSame = ({ from, to }: SelectionRange, match: Match | undefined) =>
  match?.from === from && match.to === to;

interface ToggleProps {
  text: string;
  label: string;
  isOn: boolean;
  onPressed: () => void;
}

/**
 * Holds no state: the pressed look comes from the query, and a press only calls back.
 */
function Toggle({ text, label, isOn, onPressed }: ToggleProps) {
  return (
    <button
      type="button"
      className={css.toggle}
      aria-label={label}
      title={label}
      aria-pressed={isOn}
      onClick={onPressed}
    >
      {text}
    </button>
  );
}
