/*
 * Checks the order and selection of `filterRows` and the day limits of `groupRowsByAge`, using
 * fixed items and a fixed current time.
 */
import { describe, expect, it } from 'vitest';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { filterRows, groupRowsByAge } from './libraryRows';

const item = (name: string, values: Partial<LibraryItem> = {}): LibraryItem => ({
  id: name,
  name,
  path: name,
  kind: 'file',
  ...values,
});

describe('the library rows', () => {
  const library = {
    pages: [item('Trip', { modifiedAt: 2 })],
    apps: [item('Packing', { modifiedAt: 3 })],
    files: [item('plan.md', { modifiedAt: 4, threadTitle: 'Weekly report' })],
    folderFiles: [item('old.txt')],
  };
  // `as const` keeps each kind a literal type, which `filterRows` requires; plain strings would
  // not compile.
  it.each([
    ['all', '', ['plan.md', 'Packing', 'Trip', 'old.txt']],
    ['pages', '', ['Packing', 'Trip']],
    ['files', '', ['plan.md', 'old.txt']],
    ['all', ' REPORT ', ['plan.md']],
  ] as const)('are filtered by the kind "%s" and the search "%s"', (kind, search, names) => {
    expect(filterRows(library, kind, search).map(({ name }) => name)).toEqual(names);
  });

  it('are grouped by calendar day', () => {
    const now = new Date(2026, 2, 31, 15).getTime();
    // Builds local times in March 2026, since the groups follow the calendar of the device. Fixed
    // UTC times would fall on other days in some time zones.
    const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime();
    const rows = [
      item('midnight', { modifiedAt: at(31, 0) }),
      item('yesterday evening', { modifiedAt: at(30, 23) }),
      // Daylight saving time ends between these dates.
      item('six days ago', { modifiedAt: at(25, 0) }),
      item('seven days ago', { modifiedAt: at(24, 23) }),
      item('at no known time'),
    ];
    // An item without a time counts as 0, so it lands in the oldest group. Inside a group the
    // items keep the order in which they were passed.
    expect(groupRowsByAge(rows, now).map(({ rows }) => rows.map(({ name }) => name))).toEqual([
      ['midnight'],
      ['yesterday evening', 'six days ago'],
      ['seven days ago', 'at no known time'],
    ]);
    expect(groupRowsByAge([], now)).toEqual([]);
  });
});
