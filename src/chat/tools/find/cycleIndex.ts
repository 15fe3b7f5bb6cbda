/** The match after (+1) or before (-1) the current one, round and round; -1 when there is none. */
export function cycleIndex(index: number, length: number, step: 1 | -1): number {
  if (length <= 0) return -1;
  const from = index < 0 ? Math.min(0, -step) : index;
  return (from + step + length) % length;
}
