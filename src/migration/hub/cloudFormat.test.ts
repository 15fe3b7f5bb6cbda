/*
 * Checks the limits between the units and the masking of short IDs.
 */
import { expect, it } from 'vitest';
import { formatTransferSize, maskAccountId } from './cloudFormat';

it('formats transfer sizes and masks account IDs', () => {
  const sizes = [1023, 1024, 1536, 3 * 1024 * 1024];
  // 1536 bytes are 1.5 KB, which Math.round turns into 2.
  expect(sizes.map((size) => formatTransferSize(size, 'en'))).toEqual([
    '1023 B',
    '1 KB',
    '2 KB',
    '3.0 MB',
  ]);
  expect(formatTransferSize(2048, 'ru')).toBe('2 КБ');
  expect(['abcd', 'abcde'].map(maskAccountId)).toEqual(['••••', '•••bcde']);
});
