/**
 * Deep equality for records, plain objects, arrays, maps and sets. Order matters for maps, because users
 * arrange hosts and name-server policies, but not for sets. Functions and instances of other classes are
 * compared by identity.
 */
export function equal(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || (a === 0 && b === 0)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  const form = Object.getPrototypeOf(a) as unknown;
  if (form !== Object.getPrototypeOf(b)) return false;
  if (Array.isArray(a)) return equalLists(a, b as unknown[]);
  if (a instanceof Map) return equalMaps(a, b as Map<unknown, unknown>);
  if (a instanceof Set) return equalSets(a, b as Set<unknown>);
  if (a instanceof Uint8Array) return equalLists(a, b as Uint8Array);
  return (form === Object.prototype || form === null) && equalObjects(a, b);
}

function equalLists(a: ArrayLike<unknown>, b: ArrayLike<unknown>): boolean {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (!equal(a[i], b[i])) return false;
  return true;
}

function equalMaps(a: Map<unknown, unknown>, b: Map<unknown, unknown>): boolean {
  if (a.size !== b.size) return false;
  const others = b.entries();
  for (const [key, value] of a) {
    const [otherKey, other] = others.next().value!;
    if (key !== otherKey || !equal(value, other)) return false;
  }
  return true;
}

function equalSets(a: Set<unknown>, b: Set<unknown>): boolean {
  if (a.size !== b.size) return false;
  const unmatched: unknown[] = [];
  for (const item of a) if (!b.has(item)) unmatched.push(item);
  if (unmatched.length === 0) return true;
  // Sets may contain records, so compare the items without an identical match by value.
  const left = [...b].filter((item) => !a.has(item));
  return unmatched.every((item) => {
    const at = left.findIndex((other) => equal(item, other));
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  });
}

function equalObjects(a: object, b: object): boolean {
  const keys = Object.keys(a);
  if (keys.length !== Object.keys(b).length) return false;
  for (const key of keys)
    if (
      !Object.hasOwn(b, key) ||
      !equal((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key])
    )
      return false;
  return true;
}
