/*
 * Checks how the coverage of a category becomes a display status, and when a whole export counts
 * as complete. The first test calls the status function directly, while the second changes one
 * category of a fake document at a time.
 */
import { expect, it } from 'vitest';
import type {
  CategoryCoverage,
  MigrationCategory,
  MissingReason,
} from '../../engine/migration/migrationDocument';
import { coverageDisplayStatus, isCompleteExport } from './coverageDisplay';
import { agent, createDocument } from './testing/fakeSession';

const none = { status: 'unavailable', imported_count: 0 } as const;

/**
 * The cast is enough because the status function reads nothing but the category of a reason.
 */
const because = (category: MigrationCategory) => [{ category } as MissingReason];

// Each row holds the expected status, the category, its entry, the missing reasons and the item
// count. An empty source wins over both the status "complete" and a missing reason. Attachments
// have no item count to rely on, so they stay "not_copied" even without a reason.
it.each<
  [string, MigrationCategory, CategoryCoverage | undefined, MissingReason[], number | undefined]
>([
  ['zero', 'skills', { ...none, status: 'complete', source_reported_count: 0 }, [], 0],
  ['complete', 'skills', { status: 'complete', imported_count: 0 }, [], 0],
  ['partial', 'memory', { status: 'partial', imported_count: 3 }, because('memory'), 3],
  ['zero', 'routines', undefined, [], 0],
  ['not_copied', 'routines', none, because('routines'), 0],
  ['not_copied', 'attachments', none, [], 0],
  ['not_copied', 'teams', none, [], undefined],
  ['zero', 'teams', { ...none, zero_in_source: true }, because('teams'), undefined],
])('returns the status "%s" for %s', (display, category, entry, missing_reasons, count) => {
  expect(coverageDisplayStatus(category, entry, { missing_reasons }, count)).toBe(display);
});

it('treats an export as complete only if nothing was left out', () => {
  const document = createDocument([agent('Ada')]);
  const { coverage } = document;
  // With 3 imported and 4 reported, something was left out; without a reported number, the 3 count
  // as everything.
  for (const [category, entry, isWhole] of [
    ['attachments', none, true],
    ['attachments', { status: 'partial', imported_count: 3 }, true],
    ['attachments', { status: 'partial', imported_count: 3, source_reported_count: 4 }, false],
    ['attachments', { status: 'partial', imported_count: 3, total: 4 }, false],
    ['memory', none, false],
    ['history', none, false],
    ['history', { ...none, zero_in_source: true }, true],
  ] as const) {
    const categories = { ...coverage.categories, [category]: entry };
    const missing_reasons = because(category);
    const changed = { ...document, coverage: { ...coverage, categories, missing_reasons } };
    // The category and the entry are compared as well, so that a failure shows which case it was.
    expect([category, entry, isCompleteExport(changed)]).toEqual([category, entry, isWhole]);
  }
});
