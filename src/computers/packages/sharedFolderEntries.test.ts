/*
 * Pins down the edge cases of path cleaning, entry listing and size formatting as tables of inputs
 * and expected results.
 */
import { describe, expect, it, test } from 'vitest';
import {
  formatEntrySize,
  normalizeFolderEntries,
  normalizeFolderPath,
} from './sharedFolderEntries';

describe('the shared folder', () => {
  test.each([
    ['', ''],
    ['./', ''],
    ['.//reports/2026//', 'reports/2026'],
    ['/etc', null],
    ['a//b', null],
    ['a/../b', null],
    ['a/.', null],
    ['..', null],
    ['a\\b', null],
    ['x'.repeat(513), null],
  ])('normalizes the path %j to %j', (path, clean) =>
    expect(normalizeFolderPath(path)).toBe(clean),
  );

  it('lists folders first, and ignores entries with invalid names', () => {
    // The first three are dropped for their names. "/b.txt" is refused as a path, so that entry
    // falls back to the listed folder, while "./" is a valid root and keeps its empty path.
    const items = [
      { name: '..' },
      { name: 'a/b' },
      { name: '' },
      { name: 'b.txt', path: '/b.txt', size: -1 },
      { name: 'a.txt', path: './deep/a.txt', size: 3 },
      { name: 'z', type: 'dir' },
      { name: 'root', path: './' },
    ];
    const paths = normalizeFolderEntries({ items }, 'deep').map(({ path }) => path);
    // "z" comes first although its name sorts late, because it is the only folder.
    expect(paths).toEqual(['deep/z', 'deep/a.txt', 'deep/b.txt', '']);
  });
});

// The last row shows that gigabytes are the largest unit: 5 × 1024⁴ bytes stay 5120 GB.
test.each([
  [null, ''],
  [500, '500 B'],
  [1536, '1.5 KB'],
  [10_240, '10 KB'],
  [5 * 1024 ** 4, '5120 GB'],
])('formats %s bytes as "%s"', (bytes, text) => expect(formatEntrySize(bytes)).toBe(text));
