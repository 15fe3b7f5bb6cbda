import { expect, it } from 'vitest';
import { normalizeBrowserUrl, toolbarAction } from './browserUrls';

it.each([
  [' example.org ', 'https://example.org/'],
  ['пример.рф/чай', 'https://xn--e1afmkfd.xn--p1ai/%D1%87%D0%B0%D0%B9'],
  ['localhost:3000', 'https://localhost:3000/'],
  ['10.0.0.7:8080/a?b', 'https://10.0.0.7:8080/a?b'],
  ['HTTP://example.org', 'http://example.org/'],
  ['ftp://example.org', null],
  ['javascript:alert(1)', null],
  ['https://me:secret@example.org', null],
  ['green tea', null],
  ['tea', null],
  ['https:\\\\example.org', null],
  ['', null],
])('normalizes the typed address %j to %j', (typed, url) => {
  expect(normalizeBrowserUrl(typed)).toBe(url);
});

it('rejects invalid and unknown toolbar actions', () => {
  expect(toolbarAction({ type: 'tab-new', url: '' })).toEqual({ type: 'tab-new' });
  expect(toolbarAction({ type: 'tab-new', url: 'a b' })).toBeNull();
  expect(toolbarAction({ type: 'tab-close', tabId: 't0' })).toBeNull();
  expect(toolbarAction({ type: 'quit' } as never)).toBeNull();
});
