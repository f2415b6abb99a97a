/** Pages that edit a list or a map of strings. Going back closes the page with the edited value. */
import resetIcon from '@material-design-icons/svg/filled/replay.svg?raw';
import { useState } from 'react';
import { moveItem } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard, useRoute } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../control/Button.tsx';
import { useDialogs } from '../dialog/dialogs.tsx';
import type { Entry, Validator } from '../dialog/InputDialog.tsx';
import { SelectedDecorationListItem } from '../list/DecorationListItem.tsx';
import { ReorderList } from '../list/ReorderList.tsx';
import { SelectionActions, useSelection } from '../list/selection.tsx';
import { NullStatus } from '../status/NullStatus.tsx';
import { CommonScaffold } from './CommonScaffold.tsx';
import css from './ListInputPage.module.css';

/**
 * Strings become entries with an empty key, so that lists and maps can share one editor. The value
 * serves as the id, and the result is again an array of strings.
 */
export function ListInputPage({ title, items }: { title: string; items: readonly string[] }) {
  return (
    <EntriesPage
      title={title}
      entries={items.map((value) => ({ key: '', value }))}
      idOf={valueOf}
      resultOf={(entries) => entries.map(valueOf)}
    />
  );
}

/**
 * The entries follow the order of the map. The result is a new map built in the edited order, so
 * moving items has an effect and the given map is not modified.
 */
export function MapInputPage({ title, map }: { title: string; map: ReadonlyMap<string, string> }) {
  return (
    <EntriesPage
      title={title}
      entries={Array.from(map, ([key, value]) => ({ key, value }))}
      hasKeys
      idOf={keyOf}
      resultOf={(entries) => new Map(entries.map(({ key, value }) => [key, value]))}
    />
  );
}

const keyOf = ({ key }: Entry) => key;
const valueOf = ({ value }: Entry) => value;

interface EntriesPageProps {
  title: string;
  entries: readonly Entry[];
  hasKeys?: boolean;
  /** The part of an entry that must be unique. */
  idOf: (entry: Entry) => string;
  /**
   * Builds the value the page is closed with from the edited entries.
   */
  resultOf: (entries: readonly Entry[]) => unknown;
}

/**
 * Edits stay in local state until the user goes back; the guard then closes the route with the
 * converted entries. The ids from `idOf` tie together the selection, the reorderable list and the
 * duplicate check.
 */
function EntriesPage({ title, entries: given, hasKeys = false, idOf, resultOf }: EntriesPageProps) {
  const texts = useAppLocalizations();
  const route = useRoute();
  const edit = useEntryDialog(hasKeys, idOf);
  // Fixed at the first render. The wrappers build a new array each time, and later ones are
  // ignored, so this stays the reference for both detecting changes and resetting.
  const [original] = useState(given);
  const [entries, setEntries] = useState(original);

  // Closes with the value itself and returns false, so that the default back step, which carries
  // no result, does not follow.
  useBackGuard(() => {
    route?.close(resultOf(entries));
    return false;
  });
  // Must come after the guard above, so that back clears the selection before it closes the page.
  const selection = useSelection(entries.map(idOf));

  // An index equal to the length adds an entry: for three entries, `entries[3]` is undefined, the
  // dialog starts empty, and the two slices around the new entry are the whole list and nothing. A
  // smaller index replaces that entry in place. If the dialog yields no entry, the list is
  // unchanged.
  const change = async (index: number) => {
    const entry = await edit(entries, entries[index]);
    if (entry) setEntries((list) => [...list.slice(0, index), entry, ...list.slice(index + 1)]);
  };
  // The selection holds ids, not indexes, so it survives reordering. It is cleared afterwards
  // because the ids it names are gone.
  const remove = () => {
    setEntries(entries.filter((entry) => !selection.selected.has(idOf(entry))));
    selection.clear();
  };
  // Puts back the first entries and their order, once the user has confirmed.
  const reset = async () => {
    if (await showMessage(texts.resetPageChangesTip)) setEntries(original);
  };

  return (
    <CommonScaffold
      title={title}
      actions={
        <>
          {!selection.isSelecting && !isSame(entries, original) && (
            <IconButton icon={resetIcon} label={texts.reset} onPressed={() => void reset()} />
          )}
          <SelectionActions
            selection={selection}
            onAdd={() => void change(entries.length)}
            onDelete={remove}
          />
        </>
      }
    >
      {entries.length === 0 ? (
        <NullStatus label={texts.noData} picture="data" />
      ) : (
        <div className={css.list}>
          <ReorderList
            items={entries}
            keyOf={idOf}
            onMoved={(from, to) => setEntries(moveItem(entries, from, to))}
          >
            {(entry, index) => (
              <SelectedDecorationListItem
                title={hasKeys ? entry.key : entry.value}
                subtitle={hasKeys && entry.value}
                isSelected={selection.selected.has(idOf(entry))}
                isEditing={selection.isSelecting}
                onSelected={() => selection.toggle(idOf(entry))}
                onPressed={() => void change(index)}
              />
            )}
          </ReorderList>
        </div>
      )}
    </CommonScaffold>
  );
}

/**
 * Order counts, so a mere move also makes the reset button appear. The length check comes first
 * and guarantees that `others[index]` exists.
 */
const isSame = (some: readonly Entry[], others: readonly Entry[]) =>
  some.length === others.length &&
  some.every(({ key, value }, index) => key === others[index]!.key && value === others[index]!.value);

/** Returns a function that prompts for a new entry, or edits the given one. */
function useEntryDialog(hasKeys: boolean, idOf: (entry: Entry) => string) {
  const texts = useAppLocalizations();
  const { askEntry } = useDialogs();
  return (entries: readonly Entry[], entry: Entry | undefined) => {
    // Makes a validator that returns a message for a taken id and undefined for a free one. With
    // "one" and "two" in the list, adding "two" is refused, but editing "two" may keep it, because
    // an entry does not clash with itself.
    const unique =
      (name: string): Validator =>
      (text) =>
        entries.some((other) => idOf(other) === text) && !(entry && idOf(entry) === text)
          ? texts.existsTip(name)
          : undefined;
    // A list asks for the value alone and checks it for duplicates. A map asks for both and checks
    // just the key, so two keys may share a value.
    return askEntry({
      title: entry ? texts.edit : texts.add,
      keyField: hasKeys
        ? { label: texts.key, value: entry?.key ?? '', validator: unique(texts.key) }
        : undefined,
      valueField: {
        label: texts.value,
        value: entry?.value ?? '',
        validator: hasKeys ? undefined : unique(texts.value),
      },
    });
  };
}
