/**
 * Whether two plain records say the same. Lets a store keep the record it has, so that whatever
 * draws it stays as it is.
 */
export function sameJson(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const left = a as Record<string, unknown>;
  const right = b as Record<string, unknown>;
  const keys = Object.keys(left);
  return (
    keys.length === Object.keys(right).length &&
    keys.every((key) => Object.hasOwn(right, key) && sameJson(left[key], right[key]))
  );
}

/** The new list with every entry that has not changed taken from the old one. */
export function keepSame<T extends { id: string }>(old: T[], next: T[]): T[] {
  const known = new Map(old.map((entry) => [entry.id, entry]));
  const kept = next.map((entry) => {
    const before = known.get(entry.id);
    return before && sameJson(before, entry) ? before : entry;
  });
  const isUnchanged = kept.length === old.length && kept.every((entry, at) => entry === old[at]);
  return isUnchanged ? old : kept;
}
