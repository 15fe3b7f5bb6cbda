const parseVersionNumbers = (version: string): number[] =>
  version
    .replace(/^v/i, '')
    .split('.')
    .map((part) => Number.parseInt(part, 10))
    .filter((part) => !Number.isNaN(part));

/** Returns -1 if `a` is older than `b`, 1 if it is newer and 0 if both are equal. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [parseVersionNumbers(a), parseVersionNumbers(b)];
  for (let index = 0; index < Math.max(left.length, right.length); index += 1) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0);
    if (difference !== 0) return difference < 0 ? -1 : 1;
  }
  return 0;
}
