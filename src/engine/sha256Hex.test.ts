/*
 * Compares the hash with Node's own, also at 55, 56 and 64 bytes, around SHA-256's block limits.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { sha256Hex } from './sha256Hex';

it.each(['', 'acct_7', 'Ключ ✓'.repeat(20), 'x'.repeat(55), 'x'.repeat(56), 'x'.repeat(64)])(
  'computes the correct SHA-256 hash of %j',
  (text) => {
    expect(sha256Hex(text)).toBe(createHash('sha256').update(text).digest('hex'));
  },
);
