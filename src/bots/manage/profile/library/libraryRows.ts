import type { LibraryItem, LibraryListing } from '../../../../engine/records/workspaceTypes';
import { holdsText } from '../../../../i18n/holdsText';

export type LibraryKind = 'all' | 'pages' | 'files';

/** What fits the kind and the search, the newest first. */
export function findRows(
  { pages, apps, files, folderFiles }: LibraryListing,
  kind: LibraryKind,
  search: string,
): LibraryItem[] {
  const ofKind = [
    ...(kind === 'files' ? [] : [pages, apps]),
    ...(kind === 'pages' ? [] : [files, folderFiles]),
  ];
  return ofKind
    .flat()
    .filter(({ name, botName, threadTitle }) =>
      holdsText([name, botName, threadTitle].filter(Boolean).join(' '), search),
    )
    .sort((one, other) => (other.modifiedAt ?? 0) - (one.modifiedAt ?? 0));
}

export interface LibraryGroup {
  title: string;
  rows: LibraryItem[];
}

/** Rows by their age, counted in the days of this device. */
export function groupRows(rows: LibraryItem[], now: number): LibraryGroup[] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  // By the calendar: a day in which the clock changes has no 24 hours.
  const week = new Date(today).setDate(new Date(today).getDate() - 6);
  const between = (from: number, to: number) =>
    rows.filter(({ modifiedAt = 0 }) => modifiedAt >= from && modifiedAt < to);
  return [
    { title: 'Сегодня', rows: between(today, Number.POSITIVE_INFINITY) },
    { title: 'На этой неделе', rows: between(week, today) },
    { title: 'Раньше', rows: between(Number.NEGATIVE_INFINITY, week) },
  ].filter((group) => group.rows.length > 0);
}
