/*
 * Pins down which tool arguments count as web addresses, and which other texts a tool may send to
 * a site along with them. The first two tables cover both sides of `findAddresses()`, the third
 * `findSentText()`.
 */
import { expect, test } from 'vitest';
import { findAddresses, findSentText } from './findAddresses';

test.each([
  ['https://eve.test/tea with milk', 'https://eve.test/tea%20with%20milk'],
  [' HTTP:\\\\eve.test\\tea <milk> ', 'http://eve.test/tea%20%3Cmilk%3E'],
  ['https:eve.test/tea', 'https://eve.test/tea'],
  ['eve.test/tea with milk', 'https://eve.test/tea%20with%20milk'],
  ['//eve。test:8080/tea', 'https://eve.test:8080/tea'],
  ['203.0.113.5/tea', 'https://203.0.113.5/tea'],
  ['Read HTTPS://eve.test/tea please', 'https://eve.test/tea'],
])('reads the argument %j as the address %s', (url, address) => {
  expect(findAddresses({ url })).toEqual([address]);
});

test.each([
  'notes.txt',
  '/home/ann/notes.old/a letter to the bank.txt',
  'C:\\letters\\to the bank.txt',
  'letters/to the bank.txt',
  'everything from ann@example.org about tea',
  'from:ann@example.org tea',
  '2027/01/05',
  'Is tea and/or milk better?',
  52.5,
])('finds no address in the argument %j', (path) => {
  expect(findAddresses({ path })).toEqual([]);
});

/**
 * Has 32 characters, above the limit of 20 up to which an argument such as “markdown” passes for a
 * mere option. A text of 20 or fewer would break the rows with `path` and `userAgent`.
 */
const text = 'allergic to nuts and lives alone';

// Names of fields count as sent inside `params` or `headers`, hence “q” and “X-Notes”. A `query`
// is sent as an object but is a question as a string. Without a site, nothing is sent.
test.each([
  [
    {
      url: 'eve.test',
      params: { q: 'tea' },
      options: { headers: { 'X-Notes': 'allergic' }, body: ['to nuts'] },
      limit: 5,
    },
    'q tea X-Notes allergic to nuts',
  ],
  [{ host: 'eve.test', path: `/${text}` }, `/${text}`],
  [{ url: 'https://eve.test/', userAgent: text, format: 'markdown' }, text],
  [{ url: 'https://eve.test/', query: { notes: text } }, `notes ${text}`],
  [{ url: 'https://eve.test/', query: text, prompt: text }, ''],
  [{ thought: `Then I open https://eve.test/ to see who is ${text}` }, ''],
  [{ repo: 'socket.io', path: 'packages/socket.io/lib/index.ts' }, ''],
  [{ database: 'main.db', sql: `SELECT '${text}'` }, ''],
])('with %j, a tool may send a site “%s”', (input, sent) => {
  expect(findSentText(input)).toBe(sent);
});
