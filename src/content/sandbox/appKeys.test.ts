import { beforeEach, expect, test } from 'vitest';
import { findAppKey } from './appKeys';
import { canvasStateKey } from './stateStore';

beforeEach(() => localStorage.clear());

test('an app keeps its key while its versions come and go', () => {
  const key = findAppKey('thread', 'html', ['html-1', 'html-2']);
  expect(key).toBe(canvasStateKey('thread', 'html', 'html-1'));
  expect(findAppKey('thread', 'html', ['html-2', 'html-3'])).toBe(key);
  expect(findAppKey('thread', 'html', ['html-0', 'html-3'])).toBe(key);
  expect(findAppKey('thread', 'html', ['html-9'])).not.toBe(key);
  expect(findAppKey('other', 'html', ['html-1'])).not.toBe(key);
  expect(findAppKey('thread', 'html', ['html-1'], 'app:trip')).toBe('app:trip');
});
