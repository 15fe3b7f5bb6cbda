/**
 * Sets a value in a copy of the map. Returns the same map if it already holds the value, so that
 * nothing renders again.
 */
export function put<T>(map: Record<string, T>, key: string, value: T): Record<string, T> {
  return Object.hasOwn(map, key) && Object.is(map[key], value) ? map : { ...map, [key]: value };
}

export function omitKey<T>(map: Record<string, T>, key: string): Record<string, T> {
  if (!Object.hasOwn(map, key)) return map;
  const { [key]: _gone, ...rest } = map;
  return rest;
}

export function filterKeys<T>(
  map: Record<string, T>,
  isKept: (key: string) => boolean,
): Record<string, T> {
  const entries = Object.entries(map);
  const kept = entries.filter(([key]) => isKept(key));
  return kept.length === entries.length ? map : Object.fromEntries(kept);
}
