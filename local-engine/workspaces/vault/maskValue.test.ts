/*
 * Checks that `maskValue` hides a value that is plain, percent-encoded or in a form, and leaves a
 * text alone that only begins like it. The table compares exact results, the second test moves a
 * percent sign across the cut between two pieces, and the last one limits the time.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { maskValue } from './maskValue';

const phrase = 'мягких булок, 100 % 😀 да выпей чаю? ';
const long = phrase.repeat(600).trim();
/**
 * Encodes even signs that `encodeURIComponent` keeps, such as `!`. The `u` flag keeps an emoji
 * whole, so its four bytes are encoded together.
 */
const encodeAll = (text: string) =>
  text.replace(/[^a-z\d]/giu, (sign) =>
    Buffer.from(sign).toString('hex').toUpperCase().replace(/../g, '%$&'),
  );

test.each([
  ['as it is', 'walrus 77/%25', 'a walrus 77/%25 b', 'a ••• b'],
  ['in an address', 'walrus 77/%25', '?a=walrus%2077%2F%2525&b', '?a=•••&b'],
  ['in a form', 'walrus 77/%25', 'a=walrus+77/%25&b', 'a=•••&b'],
  ['with other white space', 'walrus 77', 'walrus\n\t77 walrus  77', '••• •••'],
  ['after its own beginning', 'aab-aac', 'aab-aab-aac', 'aab-•••'],
  ['of the greatest length', long, `a ${long} b ${encodeURIComponent(long)}`, 'a ••• b •••'],
  ['long and in a form', long, `a=${encodeAll(long).replaceAll('%20', '+')}&b`, 'a=•••&b'],
  ['not a text that only begins like it', long, long.replace(/.$/, '!'), long.replace(/.$/, '!')],
])('hides a value: %s', (_, value, text, expected) => {
  expect(maskValue(text, value)).toBe(expected);
});

test('a percent sign between two pieces is found plain and encoded', () => {
  // A piece takes up to 32 characters. With 31 letters and `%25` the cut would fall right after
  // the `%`, but the piece goes on through `25`.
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
    for (let index = 0; index < 100; index += 1) maskValue(text, `${'a-'.repeat(9990)}${index}`);
  });
});
