/*
 * Checks which image sources safeImageSrc accepts for a page with a fixed origin, and in which
 * form it returns them.
 */
import { expect, it } from 'vitest';
import { safeImageSrc } from './image';

const origin = 'https://app.example';

// A full engine URL loses its origin and fragment but keeps its query. "/api/../logout" starts
// like an engine path but resolves to "/logout", so the start of the raw text is not enough to
// decide.
it.each<[string, unknown, string | null]>([
  ['an embedded picture', ' data:image/PNG;base64,aGk= ', 'data:image/PNG;base64,aGk='],
  ['an embedded SVG, which may contain scripts', 'data:image/svg+xml;base64,aGk=', null],
  ['an embedded picture with appended markup', 'data:image/png;base64,aGk=" onerror="x', null],
  ['a blob URL of this page', `blob:${origin}/1`, `blob:${origin}/1`],
  ['a blob URL of another page', 'blob:https://other.example/1', null],
  [
    'a full URL of the engine',
    `${origin}/api/attachments/a.png?w=1#top`,
    '/api/attachments/a.png?w=1',
  ],
  ['an engine path', '/api/attachments/a.png', '/api/attachments/a.png'],
  ['a path that leaves the API folder', '/api/../logout', null],
  ['a path outside the API', '/icon.png', null],
  ['another site', 'https://other.example/api/a.png', null],
  ['another site without a protocol', '//other.example/api/a.png', null],
  ['a script URL', 'javascript:alert(1)', null],
  ['an invalid URL', 'https://', null],
  ['only spaces', '  ', null],
  ['a value that is not text', 5, null],
])('validates an image source: %s', (_case, source, expected) => {
  expect(safeImageSrc(source, origin)).toBe(expected);
});

it('accepts an embedded picture of several megabytes', () => {
  // Four characters form a complete base64 group, so the repeated text stays valid without
  // padding. It has 12 million characters, for about 9 MB of data.
  const source = `data:image/png;base64,${'QUJD'.repeat(3_000_000)}`;
  expect(safeImageSrc(source, origin)).toBe(source);
});
