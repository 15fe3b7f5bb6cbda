// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { openShareStore } from './shareStore';
import { createShare } from './testing/createShare';

// Links persist in localStorage between tests, so each test has to start from an empty store.
beforeEach(() => localStorage.clear());

test('keeps the last 50 links of an app', () => {
  const store = openShareStore(null);
  for (let count = 0; count < 52; count += 1) store.append('t:a', createShare(`link-${count}`));
  store.append('t:b', createShare('link-b'));
  // Of link-0 to link-51, the two oldest are dropped, leaving link-2 to link-51.
  expect(store.read('t:a')).toHaveLength(50);
  expect(store.read('t:a')[0]?.id).toBe('link-2');
  expect(store.readIds().size).toBe(51);
});
