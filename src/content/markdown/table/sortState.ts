export interface SortState {
  /** The index of the sorted column, or -1 for the original order. */
  col: number;
  dir?: 'asc' | 'desc';
}

export const unsorted: SortState = { col: -1 };

/** Each click on a column changes the order from ascending to descending to the original one. */
export function nextSortState({ col, dir }: SortState, clicked: number): SortState {
  if (col !== clicked || !dir) return { col: clicked, dir: 'asc' };
  return dir === 'asc' ? { col, dir: 'desc' } : unsorted;
}
