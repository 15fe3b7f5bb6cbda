/*
 * Pins the text at the edges: no size, zero bytes, exactly one megabyte and just above it.
 */
import { expect, it } from 'vitest';
import { formatFileSize } from './formatFileSize';

it.each([
  [undefined, ''],
  [0, '1 KB'],
  [1024 * 1024, '1024 KB'],
  [1024 * 1024 + 1, '1.0 MB'],
  [5.25 * 1024 * 1024, '5.3 MB'],
  [2 * 1024 ** 3, '2,048.0 MB'],
])('formats %s bytes as "%s"', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});
