/** Draft state of an item: changes accumulate and are stored only on save. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { equal } from '../../../values/equal.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';

export interface EditedItem<T> {
  item: T;
  /** The item before any edits. */
  original: T;
  change: (update: (item: T) => Partial<T>) => void;
  /** Resolves with whether the item was stored. */
  save: () => Promise<boolean>;
  /** Resolves with whether the editor may close, after asking about any unsaved changes. */
  mayLeave: () => Promise<boolean>;
  /**
   * Registers a delayed change, so that `apply` also runs before the item is saved. Returns the unregister function.
   */
  addPending: (apply: () => void) => () => void;
}

export function useEditedItem<T extends object>(
  original: T,
  store: (item: T) => Promise<boolean>,
): EditedItem<T> {
  const texts = useAppLocalizations();
  const [item, setItem] = useState(original);
  const latest = useRef(original);
  const pending = useRef(new Set<() => void>());
  const saving = useRef<Promise<boolean> | null>(null);
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);

  const change = useCallback((update: (item: T) => Partial<T>) => {
    latest.current = { ...latest.current, ...update(latest.current) };
    setItem(latest.current);
  }, []);
  const addPending = useCallback((apply: () => void) => {
    pending.current.add(apply);
    return () => void pending.current.delete(apply);
  }, []);
  const current = () => {
    for (const apply of pending.current) apply();
    return latest.current;
  };
  /** Reuses the save in flight, so that a second tap does not store a new item twice. */
  const save = () => (saving.current ??= store(current()).finally(() => (saving.current = null)));
  const mayLeave = async () => {
    if (saving.current) return saving.current;
    if (equal(current(), original)) return true;
    const wantsToSave = await showMessage(texts.dataChangedSave);
    if (!isOpen.current) return false;
    return wantsToSave ? save() : true;
  };
  return { item, original, change, save, mayLeave, addPending };
}
