/*
 * Checks that a mask finds a secret in the forms that other texts give it: encoded for addresses,
 * escaped by various formats, or in Base64 behind a name. A result is compared with the expected
 * text or searched for remains of the value. The last tests cover the border between two pieces of
 * a value, and repetitive input.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../src/engine/testSpeed';
import { toMarkdown } from '../../src/engine/toMarkdown';
import { createMask } from './createMask';
import { escapeHtml } from './http/htmlPage';

const maskValue = (text: string, value: string) => createMask([value])(text);

const phrase = 'мягких булок, 100 % 😀 да выпей чаю? ';
const long = phrase.repeat(600).trim();
/**
 * The `u` flag keeps 😀 together. Without it, each half of the surrogate pair would be encoded
 * alone, which gives no valid UTF-8 for the sign.
 */
const encodeAll = (text: string) =>
  text.replace(/[^a-z\d]/giu, (sign) =>
    Buffer.from(sign).toString('hex').toUpperCase().replace(/../g, '%$&'),
  );

// In the last row, the first piece and the last one, of 31 characters, both still occur in the
// text, because the phrase repeats. So only the check of all pieces in a row can tell that the
// value is not there.
test.each([
  ['as it is', 'walrus 77/%25', 'a walrus 77/%25 b', 'a ••• b'],
  ['in an address', 'walrus 77/%25', '?a=walrus%2077%2F%2525&b', '?a=•••&b'],
  ['in a form', 'walrus 77/%25', 'a=walrus+77/%25&b', 'a=•••&b'],
  ['in an address in another one', 'walrus 7/7', '?a=walrus%25207%252F7&b', '?a=•••&b'],
  ['with other white space', 'walrus 77', 'walrus\n\t77 walrus  77', '••• •••'],
  ['after its own beginning', 'aab-aac', 'aab-aab-aac', 'aab-•••'],
  ['of the greatest length', long, `a ${long} b ${encodeURIComponent(long)}`, 'a ••• b •••'],
  ['long and in a form', long, `a=${encodeAll(long).replaceAll('%20', '+')}&b`, 'a=•••&b'],
  ['not a text that only begins like it', long, long.replace(/.$/, '!'), long.replace(/.$/, '!')],
])('hides a value: %s', (_, value, text, expected) => {
  expect(maskValue(text, value)).toBe(expected);
});

const writers: [name: string, write: (value: string) => string][] = [
  ['JSON', JSON.stringify],
  ['JSON in JSON', (value) => JSON.stringify(JSON.stringify({ a: value }))],
  ['JSON without Unicode', (value) => JSON.stringify(value).replace(/[^ -~]/g, toUnicodeEscape)],
  ['CSV', (value) => `"${value.replaceAll('"', '""')}"`],
  ['SQL', (value) => `'${value.replaceAll("'", "''")}'`],
  ['Markdown', (value) => `**${toMarkdown(value)}**`],
  ['HTML', (value) => `<b>${escapeHtml(value)}</b>`],
  ['HTML by numbers', (value) => value.replace(/[&<>"']/g, (sign) => `&#x${toHex(sign)};`)],
  ['an address', (value) => `?a=${encodeURIComponent(value)}`],
  ['an address in lower case', (value) => encodeURIComponent(value).replace(/%../g, toLowerCase)],
];
const toHex = (sign: string) => sign.charCodeAt(0).toString(16);
const toLowerCase = (text: string) => text.toLowerCase();
const toUnicodeEscape = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`;

test.each(writers)('hides a value that %s has escaped', (_, write) => {
  for (const value of [
    ...[
      'DOMAIN\\kite77',
      '\\\\nas\\kite',
      '"kite"77"',
      '*kite*_77_',
      '$kite$77',
      '_kite77_\\',
      'кайт&<77>',
    ],
    ...["kite\n77\r\n'88", 'https://hooks.test/kite77'],
  ])
    expect([value, createMask([value])(write(value))]).toEqual([
      value,
      expect.not.stringMatching(/kite|кайт|77/),
    ]);
});

// With the colon, the names take 1, 2, 3, 4 and 9 bytes, so the password starts at each of the
// three possible positions within a Base64 group.
test.each(['', 'a', 'an', 'ann', 'анна'])('hides a password in Base64 after “%s:”', (name) => {
  const sent = Buffer.from(`${name}:kite77>>>ß??`).toString('base64');
  const hidden = [sent, sent.replaceAll('+', '-').replaceAll('/', '_')].map((text) =>
    maskValue(`Basic ${text}`, 'kite77>>>ß??'),
  );
  // After `:` alone, 14 bytes become 19 characters and a `=`. Characters 3 to 18 are hidden, and
  // the last one holds too few bits for a byte.
  for (const text of hidden) {
    expect(text).toContain('•••');
    expect(Buffer.from(text.replace(/.*•••/, ''), 'base64').length).toBeLessThan(2);
  }
});

test('hides values in lists and objects, the longest first', () => {
  // If `kite77` were hidden first, `red •••!` would remain. The blank secret is dropped.
  const hide = createMask(['kite77', 'red kite77', ' ']);
  const hidden = { a: ['•••!', 1, null, undefined], b: { c: '•••' } };
  expect(hide({ a: ['red kite77!', 1, null, undefined], b: { c: 'kite77' } })).toEqual(hidden);
});

test('a percent sign between two pieces is found plain and encoded', () => {
  // These lengths move the percent sign across the end of the first piece, at 32 characters. With
  // 31 letters and `%25z`, a piece that ended at `%` would also match the plain `25`, and the next
  // piece would then look for it in vain.
  for (let length = 25; length < 40; length += 1) {
    for (const rest of ['%', '%25', '%2525x', '%/', '%%5']) {
      const value = `${'a'.repeat(length)}${rest}z`;
      expect(maskValue(`${value} ${encodeAll(value)}`, value)).toBe('••• •••');
    }
  }
});

test('repetitive values and texts take no longer than others', async () => {
  const text = 'a-'.repeat(100_000);
  await expectSinglePass(() => {
    // Each value ends in a digit, which the text lacks, so the search for the last piece ends the
    // work before any of the 100,000 possible beginnings is tried.
    for (let index = 0; index < 100; index += 1) maskValue(text, `${'a-'.repeat(9990)}${index}`);
  });
});
