import { expect, it } from 'vitest';
import { safeImageSrc } from './image';

const origin = 'https://app.example';

it.each<[string, unknown, string | null]>([
  ['an embedded picture', ' data:image/PNG;base64,aGk= ', 'data:image/PNG;base64,aGk='],
  ['an embedded drawing, which may hold scripts', 'data:image/svg+xml;base64,aGk=', null],
  ['an embedded picture with a tail', 'data:image/png;base64,aGk=" onerror="x', null],
  ['a picture of this page', `blob:${origin}/1`, `blob:${origin}/1`],
  ['a picture of another page', 'blob:https://other.example/1', null],
  ['the engine, in full', `${origin}/api/attachments/a.png?w=1#top`, '/api/attachments/a.png?w=1'],
  ['the engine, as a path', '/api/attachments/a.png', '/api/attachments/a.png'],
  ['a path that climbs out', '/api/../logout', null],
  ['the rest of this site', '/icon.png', null],
  ['another site', 'https://other.example/api/a.png', null],
  ['another site without a scheme', '//other.example/api/a.png', null],
  ['a script', 'javascript:alert(1)', null],
  ['an address that is none', 'https://', null],
  ['blanks', '  ', null],
  ['no text', 5, null],
])('validates an image source: %s', (_case, source, expected) => {
  expect(safeImageSrc(source, origin)).toBe(expected);
});

it('accepts an embedded picture of several megabytes', () => {
  const source = `data:image/png;base64,${'QUJD'.repeat(3_000_000)}`;
  expect(safeImageSrc(source, origin)).toBe(source);
});
