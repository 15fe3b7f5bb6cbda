/*
 * Checks the readers that turn values of unknown type into texts, numbers, times and addresses.
 * The readers of single values share one table, whose results are already computed while the table
 * is built. The two collection helpers have tests of their own, because their rules concern the
 * order of steps and the object that is returned.
 */
import { describe, expect, it } from 'vitest';
import { cutText } from '../shortenText';
import {
  asCleanText,
  asLabel,
  asName,
  asNumber,
  asTrue,
  collect,
  collectEntries,
  hasFields,
  httpUrlOrNull,
  nonEmptyText,
  parseTimestamp,
} from './coerce';

describe('reading single values', () => {
  it.each([
    [
      'a label has single spaces, and "Kova Bot" becomes "Tolva"',
      asCleanText('  Kova Bot \t helps '),
      'Tolva helps',
    ],
    ['a label that is not text gets the default value', asCleanText(7, 'none'), 'none'],
    ['a blank label becomes empty text, not the default value', asCleanText('   ', 'none'), ''],
    ['an empty label does not get the default value', asLabel('', 'Коллега'), ''],
    ['the default label is translated', asLabel(undefined, 'Коллега'), 'Teammate'],
    ['a number as text is rejected', asNumber('5', 1), 1],
    ['infinity is rejected', asNumber(Number.POSITIVE_INFINITY), 0],
    [
      'only the value true counts as true',
      [asTrue(true), asTrue('true'), asTrue(1)],
      [true, false, false],
    ],
    ['an ID keeps its spaces', nonEmptyText(' '), ' '],
    ['an empty ID becomes null', nonEmptyText(''), null],
    ['a number is accepted as a name', asName(12), '12'],
    ['a time in milliseconds is accepted', parseTimestamp(5), 5],
    ['a date as text is converted to milliseconds', parseTimestamp('1970-01-01T00:00:01Z'), 1000],
    ['an invalid date becomes null', parseTimestamp('soon'), null],
    ['a web address is normalized', httpUrlOrNull('HTTPS://Example.com'), 'https://example.com/'],
    ['a script address is rejected', httpUrlOrNull('javascript:alert(1)'), null],
    ['a relative path is rejected as a web address', httpUrlOrNull('/docs'), null],
    ['shortening a text never splits an emoji', cutText('ab😀', 3), 'ab'],
    ['an array does not count as a record', hasFields([1]), false],
  ])('follows the rule: %s', (_rule, result, expected) => {
    // Some rows expect an array, so the comparison has to be by content and not by identity.
    expect(result).toEqual(expected);
  });
});

it('applies the limit of collect() after dropping invalid entries', () => {
  // The empty text and the number 1 are read as null and do not count towards the limit. The loop
  // therefore goes on to "b" and stops before it reads "c".
  expect(collect(['', 'a', 1, 'b', 'c'], nonEmptyText, 2)).toEqual(['a', 'b']);
});

it('ignores a "__proto__" key in collectEntries()', () => {
  // JSON.parse creates an own property named "__proto__". In an object literal, the same key would
  // set the prototype, and Object.entries() would not find it.
  const entries = collectEntries(JSON.parse('{"__proto__": {"a": 1}, "b": 2}'), (value) => value);
  expect(Object.getPrototypeOf(entries)).toBe(Object.prototype);
  expect(entries).toEqual({ b: 2 });
});
