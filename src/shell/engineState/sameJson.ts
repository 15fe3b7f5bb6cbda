/**
 * Compares two plain records by content. A store can then keep its old record, so that nothing
 * renders again.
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

/**
 * Returns the new list with all unchanged entries taken from the old one, or the old list if
 * nothing has changed.
 */
export function reuseUnchanged<T extends { id: string }>(old: T[], next: T[]): T[] {
  const known = new Map(old.map((entry) => [entry.id, entry]));
  const kept = next.map((entry) => {
    const before = known.get(entry.id);
    return before && sameJson(before, entry) ? before : entry;
  });
  const isUnchanged = kept.length === old.length && kept.every((entry, at) => entry === old[at]);
  return isUnchanged ? old : kept;
}
