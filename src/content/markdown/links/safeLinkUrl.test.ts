/*
 * Checks which addresses pass as links: the accepted ones come back trimmed, and the others give
 * undefined.
 */
import { expect, it } from 'vitest';
import { safeLinkUrl } from './safeLinkUrl';

const ofLength = (length: number) => 'http://a.example/'.padEnd(length, 'x');

// 2048 characters are the most that pass. The query of a mail address is set aside before its form
// is checked.
it.each([
  ' https://a.example/B?c=d#e ',
  'HTTP://a.example',
  'mailto:a@b.example?subject=hi',
  ofLength(2048),
])('accepts the URL %j without changing it', (address) => {
  expect(safeLinkUrl(address)).toBe(address.trim());
});

it('percent-encodes an apostrophe in a URL', () => {
  expect(safeLinkUrl("https://a.example/it's")).toBe('https://a.example/it%27s');
});

it.each([
  '',
  '/path',
  '#part',
  'www.a.example',
  'javascript:alert(1)',
  'java\nscript:alert(1)',
  'https://',
  'https:a.example',
  'https://a.example/b c',
  'https://a.example/"onclick=',
  'https://a.example\\@b.example',
  'mailto:nobody',
  'mailto:a@b@c',
  'ftp://a.example',
  ofLength(2049),
])('rejects the URL %j', (address) => {
  expect(safeLinkUrl(address)).toBeUndefined();
});
