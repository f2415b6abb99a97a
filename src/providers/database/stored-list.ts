/** Values that follow a database query, and changes of stored lists that show at once. */
import { atom, type Getter, type Setter } from 'jotai';
import { equal } from '../../../values/equal.ts';
import { holder, type Holder } from '../../common/atoms.ts';
import { keyBetween } from '../../common/order-keys.ts';
import { numbered } from '../../database/rows.ts';
import type { StoredQuery } from '../../database/sqlite-file.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import { showNotifier } from '../../navigation/messages.ts';

/** Null until the answer is there. */
export const storedValue = <T>(query: () => StoredQuery<T>) =>
  following<T | null>(holder<T | null>(null, { same: equal, keep: false }), query);

export const storedList = <T>(query: () => StoredQuery<readonly T[]>) => storedValue(query);

/** Lets the value follow the query while it is watched. */
export function following<T>(value: Holder<T>, query: () => StoredQuery<NoInfer<T>>) {
  value.onMount = (publish) => query().watch(publish);
  return Object.assign(value, { query });
}

type StoredList<T, L extends readonly T[] | null = readonly T[] | null> = Holder<L> & {
  query: () => StoredQuery<L>;
};

/** The list after a change, and what writes that change to the database. */
export interface ListChange<T> {
  items: readonly T[];
  write: () => Promise<void>;
}

/** After a failure the user has been told, and the list is again as it was. */
export type ChangeOutcome = 'written' | 'refused' | 'failed';

/**
 * A change of a stored list: it shows at once and is then written. `change` answers null to refuse it. Changes of a list
 * that there is for each profile get the profile's id first.
 */
export const writeThrough = <T, A extends unknown[]>(
  list: StoredList<T> | StoredList<T, readonly T[]> | ((key: never) => StoredList<T>),
  change: (items: readonly T[], ...args: A) => ListChange<T> | null,
) =>
  atom(null, async (get: Getter, set: Setter, ...args: A): Promise<ChangeOutcome> => {
    const target = (typeof list === 'function' ? list(args[0] as never) : list) as StoredList<T>;
    const before = get(target);
    const changed = change(before ?? (await target.query()) ?? [], ...args);
    if (!changed) return 'refused';
    if (before) set(target, changed.items);
    try {
      await changed.write();
      return 'written';
    } catch (error) {
      if (before) set(target, before);
      showNotifier(`${get(appLocalizationsProvider).saveFailed}: ${(error as Error).message}`);
      return 'failed';
    }
  });

interface Ordered {
  id: bigint;
  order: string | null;
}

/** Puts the item into the place of the one with its id, or to the end of the list given. */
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
 * Moves an item before the one that stands at `to`. Also answers the items with a new order key: only the moved one,
 * unless its new neighbours leave no room between their keys.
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
    return null; // equal or damaged keys
  }
}
