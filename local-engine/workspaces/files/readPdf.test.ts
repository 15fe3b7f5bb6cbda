/*
 * Compares the result of readPdf with the exact text, null or problem expected for small PDFs that
 * are built in memory, cut short or locked.
 */
import { expect, test } from 'vitest';
import { readPdf } from './readPdf';
import { createTestPdf, lockTestPdf } from './testPdf';

test.each([
  [
    'the text of each page',
    createTestPdf('Dear Anna', 'Yours, Ben'),
    '[Page 1]\nDear Anna\n\n[Page 2]\nYours, Ben',
  ],
  ['nothing if it contains only pictures', createTestPdf('', ''), null],
  ['the problem if it is damaged', Buffer.from('%PDF-1.4\nand no more'), 'damaged'],
  ['the problem if it has a password', lockTestPdf(createTestPdf('Dear Anna')), 'locked'],
])('extracts from a PDF %s', async (_, content, text) => {
  expect(await readPdf(content)).toBe(text);
});
