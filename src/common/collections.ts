/** A copy of the set without the item, or with it when it was missing. */
export function toggle<T>(set: ReadonlySet<T>, item: T): Set<T> {
  const copy = new Set(set);
  if (!copy.delete(item)) copy.add(item);
  return copy;
}

export function batch<T>(list: readonly T[], size = 100): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, i) =>
    list.slice(i * size, (i + 1) * size),
  );
}

/** The first text that is not blank, trimmed; empty when all are. */
export function firstNonBlank(...texts: (string | null | undefined)[]): string {
  return texts.map((text) => text?.trim()).find(Boolean) ?? '';
}
