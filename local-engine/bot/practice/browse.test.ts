/*
 * Checks which address is taken from a message and when there is none to open.
 */
import { expect, test } from 'vitest';
import { findAddress } from './browse';

// Brackets stay when they open inside the address, as in "Tea_(drink)", and go when they belong to
// the sentence. In "docs/notes.md" the address pattern finds "notes.md" after the slash, which is
// then turned down as a file name.
test.each([
  [
    'Open http://127.0.0.1:18750/augusta.html in your browser',
    'http://127.0.0.1:18750/augusta.html',
  ],
  [
    'Открой http://127.0.0.1:18750/augusta.html в своём браузере.',
    'http://127.0.0.1:18750/augusta.html',
  ],
  ['open 127.0.0.1:18750/a/b.pdf?page=2&x=a.b#end!', '127.0.0.1:18750/a/b.pdf?page=2&x=a.b#end'],
  ['Зайди на example.org/цены.html, пожалуйста', 'example.org/цены.html'],
  ['Go to localhost:3000?tab=1', 'localhost:3000?tab=1'],
  ['Visit “https://example.org/Tea_(drink)”.', 'https://example.org/Tea_(drink)'],
  ['Browse [the shop](https://example.org/shop.html).', 'https://example.org/shop.html'],
  ['Visit (https://example.org/shop).', 'https://example.org/shop'],
  ['Open notes.html', null],
  ['Open docs/notes.md', null],
  ['Open the door for anna@example.org', null],
  ['My site is https://example.org/', null],
])('finds in “%s” the address %s', (message, address) => {
  expect(findAddress(message)).toBe(address);
});
