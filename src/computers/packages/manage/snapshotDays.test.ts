/*
 * Checks which snapshot is preselected and how its day is worded, with a fixed current time so
 * that results don't depend on the day of the run.
 */
import { expect, test } from 'vitest';
import type { PackageSnapshot } from '../packageRecords';
import { formatSnapshotDay, pickDefaultSnapshot, toMidSentence } from './snapshotDays';

const now = new Date(2026, 4, 20, 14).getTime();

/**
 * Hours are local, as in the tested code. Day 20 minus daysAgo stays within May for the values
 * used here.
 */
const at = (daysAgo: number, hour: number) => new Date(2026, 4, 20 - daysAgo, hour).getTime();

const copy = (createdAt: number): PackageSnapshot => ({
  ...{ snapshotId: `c${createdAt}`, kind: 'daily' },
  createdAt,
});

// At 14:00, at(0, 12) is 2 hours old and at(0, 1) is 13, so the second case skips the first entry.
test.each([
  ['the one from yesterday before a newer one', [at(0, 1), at(1, 1), at(2, 1)], at(1, 1)],
  [
    'one that is at least 12 hours old if there is none from yesterday',
    [at(0, 12), at(0, 1), at(2, 1)],
    at(0, 1),
  ],
  ['the newest if all are less than 12 hours old', [at(0, 13), at(0, 12)], at(0, 13)],
  ['none if the list is empty', [], undefined],
])('preselects the right snapshot: %s', (_, times, expected) =>
  expect(pickDefaultSnapshot(times.map(copy), now)?.createdAt).toBe(expected),
);

test.each([
  [at(0, 3), 'Today, 03:00', 'today, 03:00'],
  [at(1, 23), 'Yesterday, 23:00', 'yesterday, 23:00'],
  [at(5, 3), 'Fri, May 15, 03:00', 'Fri, May 15, 03:00'],
])(
  'formats the day of a copy for a label and for the middle of a sentence',
  (time, label, inside) => {
    expect(formatSnapshotDay(time, now)).toBe(label);
    expect(toMidSentence(label)).toBe(inside);
  },
);
