/*
 * Tests how library items are filtered, sorted and grouped by age, and which preview a file gets.
 * The dates and blobs are built here, so no engine is needed.
 */
import { describe, expect, it } from 'vitest';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { filterRows, groupRowsByAge } from './libraryRows';
import { previewFile } from './previewFile';

const item = (name: string, values: Partial<LibraryItem> = {}): LibraryItem => ({
  id: name,
  name,
  path: name,
  kind: 'file',
  ...values,
});

describe('the library rows', () => {
  // One item for each list of the listing. The times 4, 3 and 2 fix the order, and "old.txt" has
  // none, so it counts as 0 and comes last.
  const library = {
    pages: [item('Trip', { modifiedAt: 2 })],
    apps: [item('Packing', { modifiedAt: 3 })],
    files: [item('plan.md', { modifiedAt: 4, threadTitle: 'Weekly report' })],
    folderFiles: [item('old.txt')],
  };
  // "pages" takes in apps too, and "files" takes in folder files. The search " REPORT " finds
  // "plan.md" only through its thread title, despite the spaces and capitals.
  it.each([
    ['all', '', ['plan.md', 'Packing', 'Trip', 'old.txt']],
    ['pages', '', ['Packing', 'Trip']],
    ['files', '', ['plan.md', 'old.txt']],
    ['all', ' REPORT ', ['plan.md']],
  ] as const)('are filtered by the kind "%s" and the search "%s"', (kind, search, names) => {
    expect(filterRows(library, kind, search).map(({ name }) => name)).toEqual(names);
  });

  it('are grouped by calendar day', () => {
    // Months count from 0, so this is 31 March, 15:00 local time. The week then starts on 25 March
    // at 00:00 (31 - 6), which puts 25 March 00:00 inside it and 24 March 23:00 outside.
    const now = new Date(2026, 2, 31, 15).getTime();
    const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime();
    const rows = [
      item('midnight', { modifiedAt: at(31, 0) }),
      item('yesterday evening', { modifiedAt: at(30, 23) }),
      // Daylight saving time ends between these dates.
      item('six days ago', { modifiedAt: at(25, 0) }),
      item('seven days ago', { modifiedAt: at(24, 23) }),
      item('at no known time'),
    ];
    expect(groupRowsByAge(rows, now).map(({ rows }) => rows.map(({ name }) => name))).toEqual([
      ['midnight'],
      ['yesterday evening', 'six days ago'],
      ['seven days ago', 'at no known time'],
    ]);
    // Groups without rows are dropped, so no items give no groups at all.
    expect(groupRowsByAge([], now)).toEqual([]);
  });
});

const blob = (type: string, text = 'x') => new Blob([text], { type });

// "ld+json" counts as text because "json" follows the plus sign directly. An HTML attachment stays
// text, because only the kinds `page` and `app` give a page.
it.each([
  ['an image with a known kind', item('a', { kind: 'image' }), blob(''), 'image'],
  ['an image with only a content type', item('a'), blob('image/webp'), 'image'],
  ['a HEIC photo without an image type', item('a.HEIC'), blob('application/octet-stream'), 'image'],
  ['a text file with only a content type', item('a'), blob('application/ld+json'), 'text'],
  ['a text file with only a file name', item('App.TSX'), blob(''), 'text'],
  ['an HTML file that was sent as an attachment', item('a.html'), blob('text/html'), 'text'],
  ['an app created by a bot', item('a', { kind: 'app' }), blob('text/html'), 'page'],
  [
    'a Word document (no preview)',
    item('a.docx'),
    blob('application/vnd.openxmlformats-officedocument.wordprocessingml.document'),
    undefined,
  ],
  ['a PDF (no preview)', item('a.pdf'), blob('application/pdf'), undefined],
])('chooses the right preview for %s', async (_, file, content, kind) => {
  // A file without a preview gives null, which the optional chaining turns into the `undefined` of
  // the table.
  expect((await previewFile(file, content))?.kind).toBe(kind);
});

it('shortens the preview of a long text', async () => {
  const shown = await previewFile(item('a.txt'), blob('', 'x'.repeat(100_001)));
  expect(shown?.kind === 'text' && shown.text.length).toBe(100_000);
});
