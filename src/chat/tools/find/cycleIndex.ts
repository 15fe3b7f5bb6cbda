/**
 * Returns the index of the next (+1) or previous (-1) match and wraps around at the ends. Returns
 * -1 if there are no matches.
 */
export function cycleIndex(index: number, length: number, step: 1 | -1): number {
  if (length <= 0) return -1;
  const from = index < 0 ? Math.min(0, -step) : index;
  return (from + step + length) % length;
}
