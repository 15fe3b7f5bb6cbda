/*
 * Checks the category labels in English: exact names after normalising, partial matches, an
 * unknown name returned as it is, and an empty one.
 */
import { expect, it } from 'vitest';
import { storageCategoryLabel } from './storageTexts';

it.each([
  ['Attachment Originals', 'Original media'],
  ['media-originals', 'Media'],
  ['bot-archive', 'Archive'],
  ['.trash', 'Quarantine (.trash)'],
  ['Weather', 'Weather'],
  ['', 'Other'],
])('labels the storage category "%s" as "%s"', (kind, label) => {
  expect(storageCategoryLabel(kind)).toBe(label);
});
