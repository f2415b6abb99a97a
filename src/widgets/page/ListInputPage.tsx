/** Pages that edit a list of texts or a map of texts. Going back answers the edited list or map. */
import deleteIcon from '@material-design-icons/svg/filled/delete.svg?raw';
import resetIcon from '@material-design-icons/svg/filled/replay.svg?raw';
import { useState } from 'react';
import { toggle } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard, useRoute } from '../../navigation/NavigatorView.tsx';
import { Button, IconButton } from '../control/Button.tsx';
import { useDialogs } from '../dialog/dialogs.tsx';
import type { Entry, Validator } from '../dialog/InputDialog.tsx';
import { SelectedDecorationListItem } from '../list/DecorationListItem.tsx';
import { ReorderList } from '../list/ReorderList.tsx';
import { NullStatus } from '../status/NullStatus.tsx';
import { CommonScaffold } from './CommonScaffold.tsx';
import css from './ListInputPage.module.css';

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
  /** The part of an entry that no other may have. */
  idOf: (entry: Entry) => string;
  resultOf: (entries: readonly Entry[]) => unknown;
}

function EntriesPage({ title, entries: given, hasKeys = false, idOf, resultOf }: EntriesPageProps) {
  const texts = useAppLocalizations();
  const route = useRoute();
  const edit = useEntryDialog(hasKeys, idOf);
  const [original] = useState(given);
  const [entries, setEntries] = useState(original);
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const isSelecting = selected.size > 0;

  useBackGuard(() => {
    if (isSelecting) setSelected(new Set());
    else route?.close(resultOf(entries));
    return false;
  });

  const change = async (index: number) => {
    const entry = await edit(entries, entries[index]);
    if (entry) setEntries((list) => [...list.slice(0, index), entry, ...list.slice(index + 1)]);
  };
  const selectAll = () => {
    const all = new Set(entries.map(idOf));
    setSelected([...all].every((id) => selected.has(id)) ? new Set() : all);
  };
  const remove = () => {
    setEntries(entries.filter((entry) => !selected.has(idOf(entry))));
    setSelected(new Set());
  };
  const reset = async () => {
    if (await showMessage(texts.resetPageChangesTip)) setEntries(original);
  };

  return (
    <CommonScaffold
      title={title}
      actions={
        isSelecting ? (
          <>
            <IconButton icon={deleteIcon} label={texts.delete} onPressed={remove} />
            <Button type="filled" isCompact onPressed={selectAll}>
              {texts.selectAll}
            </Button>
          </>
        ) : (
          <>
            {!isSame(entries, original) && (
              <IconButton icon={resetIcon} label={texts.reset} onPressed={() => void reset()} />
            )}
            <Button type="tonal" isCompact onPressed={() => void change(entries.length)}>
              {texts.add}
            </Button>
          </>
        )
      }
    >
      {entries.length === 0 ? (
        <NullStatus label={texts.noData} picture="data" />
      ) : (
        <div className={css.list}>
          <ReorderList
            items={entries}
            keyOf={idOf}
            onMoved={(from, to) => setEntries(entries.toSpliced(from, 1).toSpliced(to, 0, entries[from]!))}
          >
            {(entry, index) => (
              <SelectedDecorationListItem
                title={hasKeys ? entry.key : entry.value}
                subtitle={hasKeys && entry.value}
                isSelected={selected.has(idOf(entry))}
                isEditing={isSelecting}
                onSelected={() => setSelected(toggle(selected, idOf(entry)))}
                onPressed={() => void change(index)}
              />
            )}
          </ReorderList>
        </div>
      )}
    </CommonScaffold>
  );
}

const isSame = (some: readonly Entry[], others: readonly Entry[]) =>
  some.length === others.length &&
  some.every(({ key, value }, index) => key === others[index]!.key && value === others[index]!.value);

/** Asks for a new entry, or for the new form of one that is given. */
function useEntryDialog(hasKeys: boolean, idOf: (entry: Entry) => string) {
  const texts = useAppLocalizations();
  const { askEntry } = useDialogs();
  return (entries: readonly Entry[], entry: Entry | undefined) => {
    const unique =
      (name: string): Validator =>
      (text) =>
        entries.some((other) => idOf(other) === text) && !(entry && idOf(entry) === text)
          ? texts.existsTip(name)
          : undefined;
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
