/*
 * Checks the rules of the import window on plain data, without rendering anything. Coverage
 * entries go through `coverageDisplayStatus` and `isCompleteExport`, unresolved links through
 * `findMissingBots`, and numbers and ids through the formatters. The last test drives `zipFolder`
 * with a hand-made directory entry that offers just the callbacks the packing code calls before a
 * limit stops it.
 */
import { expect, it } from 'vitest';
import type {
  CategoryCoverage,
  MigrationCategory,
  MissingReason,
} from '../../engine/migration/migrationDocument';
import { formatTransferSize, maskAccountId } from './cloudFormat';
import { coverageDisplayStatus, isCompleteExport } from './coverageDisplay';
import { findMissingBots } from './teamChoices';
import { agent, createDocument } from './testing/fakeSession';
import { zipFolder } from './zipFolder';

const none = { status: 'unavailable', imported_count: 0 } as const;
/**
 * The cast lets a reason carry nothing but its category, so no expected status can depend on its
 * other fields.
 */
const because = (category: MigrationCategory) => [{ category } as MissingReason];

// The first two rows differ only in `source_reported_count`: a reported 0 gives "zero", while an
// unknown source count stays "complete". A category without an entry and with a count of 0 is also
// "zero", but an "unavailable" entry gives "not_copied", with or without a reason. In the last
// row, `zero_in_source` wins over a reason that names the same category.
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
  const { coverage } = createDocument([agent('Ada')]);
  // A partial category is a loss only if a larger number is known. With 3 imported, a source count
  // or total of 4 makes the export incomplete, but without either number it still passes.
  for (const [attachments, isWhole] of [
    [none, true],
    [{ status: 'partial', imported_count: 3 }, true],
    [{ status: 'partial', imported_count: 3, source_reported_count: 4 }, false],
    [{ status: 'partial', imported_count: 3, total: 4 }, false],
  ] as const) {
    // The other categories stay "complete" from `createDocument`, so attachments alone decide the
    // result.
    const categories = { ...coverage.categories, attachments };
    expect(isCompleteExport({ coverage: { ...coverage, categories } })).toBe(isWhole);
  }
});

it('lists a missing teammate once, with all of its places', () => {
  const link = (missing_source_id: string, note: string) => ({
    from_source_agent_id: 'a',
    missing_source_id,
    kind: 'agent' as const,
    note,
  });
  const unresolved_links = [
    link('g', 'Gus · Office'),
    link('h', 'Hana'),
    link('g', 'Gus · Night · late'),
    link('g', 'Gus · Office'),
  ];
  expect(findMissingBots({ unresolved_links })).toEqual([
    { id: 'g', name: 'Gus', places: ['Office', 'Night · late'] },
    { id: 'h', name: 'Hana', places: [] },
  ]);
});

it('formats transfer sizes and masks account IDs', () => {
  // 1023 is the last size shown in bytes. 1536 / 1024 = 1.5 is rounded to 2 KB, while megabytes
  // keep one decimal.
  const sizes = [1023, 1024, 1536, 3 * 1024 * 1024];
  expect(sizes.map((size) => formatTransferSize(size, 'en'))).toEqual([
    '1023 B',
    '1 KB',
    '2 KB',
    '3.0 MB',
  ]);
  expect(formatTransferSize(2048, 'ru')).toBe('2 КБ');
  // Four characters are hidden completely, because the visible ending is four long and would
  // reveal the whole id. The dots do not show the length: "abcde" hides one character behind three
  // dots.
  expect(['abcd', 'abcde'].map(maskAccountId)).toEqual(['••••', '•••bcde']);
});

/** Creates a folder as browsers pass it after a drop. `sizes` are the sizes of its files in MB. */
function createFolder(sizes: number[]): FileSystemDirectoryEntry {
  const entries = sizes.map((size, at) => ({
    fullPath: `/export/${at}.json`,
    file: (give: (file: File) => void) => give({ size: size * 1024 * 1024 } as File),
  }));
  // `splice` takes the entries out, so repeated calls give batches of up to 100 and finally an
  // empty one, which ends the loop in `listFiles`. A folder made here can therefore be listed only
  // once.
  const readEntries = (give: (some: object[]) => void) => give(entries.splice(0, 100));
  return { name: 'export', createReader: () => ({ readEntries }) } as never;
}

// Both cases cross a limit narrowly: 100 + 29 = 129 MB, and 2001 files. The files of the second
// case are empty, so the size limit cannot trigger first. The `$` in the first pattern makes any
// additional sentence fail the test.
it.each([
  [[100, 29], /^The archive is larger than 128 MB\. Export a shorter period and retry\.$/],
  [Array(2001).fill(0), /^The archive has more than 2000 files\. Export a shorter period/],
])('rejects a folder over the limits without advice to unpack it', async (sizes, sentence) => {
  await expect(zipFolder(createFolder(sizes))).rejects.toThrow(sentence);
});
