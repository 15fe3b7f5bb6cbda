import { expect, test } from 'vitest';
import { readPdf } from './readPdf';
import { createTestPdf } from './testPdf';

test.each([
  [
    'the text of each page',
    createTestPdf('Dear Anna', 'Yours, Ben'),
    '[Page 1]\nDear Anna\n\n[Page 2]\nYours, Ben',
  ],
  ['nothing if it contains only pictures', createTestPdf('', ''), null],
  ['nothing if it is damaged', Buffer.from('%PDF-1.4\nand no more'), null],
])('extracts from a PDF %s', async (_, content, text) => {
  expect(await readPdf(content)).toBe(text);
});
