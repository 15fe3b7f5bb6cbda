export interface SortState {
  /** The sorted column, or -1 for the order of the message. */
  col: number;
  dir?: 'asc' | 'desc';
}

export const unsorted: SortState = { col: -1 };

/** A click on a column: ascending, then descending, then the order of the message again. */
export function nextSortState({ col, dir }: SortState, clicked: number): SortState {
  if (col !== clicked || !dir) return { col: clicked, dir: 'asc' };
  return dir === 'asc' ? { col, dir: 'desc' } : unsorted;
}
