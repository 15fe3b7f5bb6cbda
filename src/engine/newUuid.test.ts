/*
 * Tests the fallback without `randomUUID`: fixed bits turn ff into 4f and bf.
 */
import { expect, it, vi } from 'vitest';
import { newUuid } from './newUuid';

it('creates an id also on a page without HTTPS', () => {
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes.fill(255) });
  expect(newUuid()).toBe('ffffffff-ffff-4fff-bfff-ffffffffffff');
});
