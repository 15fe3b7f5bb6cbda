import type { LibraryItem, LibraryListing } from '../../../../engine/records/workspaceTypes';
import { includesText } from '../../../../i18n/includesText';

export type LibraryKind = 'all' | 'pages' | 'files';

/** Returns the items of this kind that match the search, newest first. */
export function filterRows(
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
      includesText([name, botName, threadTitle].filter(Boolean).join(' '), search),
    )
    .sort((one, other) => (other.modifiedAt ?? 0) - (one.modifiedAt ?? 0));
}

export interface LibraryGroup {
  title: string;
  rows: LibraryItem[];
}

/** Groups the items by age in calendar days of this device. */
export function groupRowsByAge(rows: LibraryItem[], now: number): LibraryGroup[] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  // Uses calendar days, because a day with a daylight saving change does not have 24 hours.
  const week = new Date(today).setDate(new Date(today).getDate() - 6);
  const between = (from: number, to: number) =>
    rows.filter(({ modifiedAt = 0 }) => modifiedAt >= from && modifiedAt < to);
  return [
    { title: 'Сегодня', rows: between(today, Number.POSITIVE_INFINITY) },
    { title: 'На этой неделе', rows: between(week, today) },
    { title: 'Раньше', rows: between(Number.NEGATIVE_INFINITY, week) },
  ].filter((group) => group.rows.length > 0);
}
