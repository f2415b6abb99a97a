/** Atoms that follow a database query, and optimistic changes to stored lists. */
import { atom, type Getter, type Setter } from 'jotai';
import { equal } from '../../../values/equal.ts';
import { holder, type Holder } from '../../common/atoms.ts';
import { keyBetween } from '../../common/order-keys.ts';
import { numbered } from '../../database/rows.ts';
import type { StoredQuery } from '../../database/sqlite-file.ts';
import { explainKnownErrors } from '../../l10n/known-errors.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import { showNotifier } from '../../navigation/messages.ts';

/** Null until the first result arrives. */
export const storedValue = <T>(query: () => StoredQuery<T>) =>
  following<T | null>(holder<T | null>(null, { same: equal, keep: false }), query);

export const storedList = <T>(query: () => StoredQuery<readonly T[]>) => storedValue(query);

/** Keeps the value in sync with the query while it has subscribers. */
export function following<T>(value: Holder<T>, query: () => StoredQuery<NoInfer<T>>) {
  value.onMount = (publish) => query().watch(publish);
  return Object.assign(value, { query });
}

type StoredList<T, L extends readonly T[] | null = readonly T[] | null> = Holder<L> & {
  query: () => StoredQuery<L>;
};

/** The list after a change, and the function that writes the change to the database. */
export interface ListChange<T> {
  items: readonly T[];
  write: () => Promise<void>;
}

/** On 'failed', the user has been notified and the list has been rolled back. */
export type ChangeOutcome = 'written' | 'rejected' | 'failed';

/**
 * An optimistic change to a stored list: shown immediately, then written. `change` returns null to reject it. For
 * per-profile lists, the first argument is the profile ID.
 */
export const writeThrough = <T, A extends unknown[]>(
  list: StoredList<T> | StoredList<T, readonly T[]> | ((key: never) => StoredList<T>),
  change: (items: readonly T[], ...args: A) => ListChange<T> | null,
) =>
  atom(null, async (get: Getter, set: Setter, ...args: A): Promise<ChangeOutcome> => {
    const target = (typeof list === 'function' ? list(args[0] as never) : list) as StoredList<T>;
    const before = get(target);
    const changed = change(before ?? (await target.query()) ?? [], ...args);
    if (!changed) return 'rejected';
    if (before) set(target, changed.items);
    try {
      await changed.write();
      return 'written';
    } catch (error) {
      if (before) set(target, before);
      const reason = explainKnownErrors((error as Error).message);
      showNotifier(`${get(appLocalizationsProvider).saveFailed}: ${reason}`);
      return 'failed';
    }
  });

interface Ordered {
  id: bigint;
  order: string | null;
}

/** Replaces the item with the same ID, or inserts it at the given end of the list. */
export const replaceOrInsert = <T extends { id: bigint }>(
  items: readonly T[],
  item: T,
  end: 'first' | 'last' = 'last',
): T[] => {
  const at = items.findIndex(({ id }) => id === item.id);
  if (at >= 0) return items.with(at, item);
  return end === 'first' ? [item, ...items] : [...items, item];
};

/**
 * Moves an item in front of the one at index `to`. `changed` holds the items with a new order key: only the moved one,
 * unless there is no room between its new neighbours' keys.
 */
export function moveWithKey<T extends Ordered>(items: readonly T[], from: number, to: number) {
  const item = items[from]!;
  const others = items.toSpliced(from, 1);
  const at = to > from ? to - 1 : to;
  const order = keyBetweenItems(others[at - 1], others[at]);
  const moved = others.toSpliced(at, 0, { ...item, order });
  if (order !== null) return { items: moved, changed: [moved[at]!] };
  const all = numbered(moved);
  return { items: all, changed: all };
}

function keyBetweenItems(previous?: Ordered, next?: Ordered): string | null {
  if (previous?.order === null || next?.order === null) return null;
  try {
    return keyBetween(previous?.order ?? null, next?.order ?? null);
  } catch {
    return null; // equal or corrupt keys
  }
}
