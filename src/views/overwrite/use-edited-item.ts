/** An item under edit: changed in steps, stored only when it is saved. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { equal } from '../../../values/equal.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';

export interface EditedItem<T> {
  item: T;
  /** As it was at first. */
  original: T;
  change: (update: (item: T) => Partial<T>) => void;
  /** Answers whether it was stored. */
  save: () => Promise<boolean>;
  /** Whether the editor may close: asks what to do with unsaved changes. */
  mayLeave: () => Promise<boolean>;
  /** For changes that are made a little later: `apply` also runs before the item is saved. Answers what ends that. */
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
  /** A second tap must not store a new item twice. */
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
