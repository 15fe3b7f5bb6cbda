import { describe, expect, it } from 'vitest';
import {
  asCleanText,
  asLabel,
  asName,
  asNumber,
  asTrue,
  collect,
  collectEntries,
  cutText,
  hasFields,
  httpUrlOrNull,
  nonEmptyText,
  parseTimestamp,
} from './coerce';

describe('reading single values', () => {
  it.each([
    ['a label is cleaned', asCleanText('  Kova Bot \t helps '), 'Tolva helps'],
    ['a label without a text takes the default', asCleanText(7, 'none'), 'none'],
    ['a blank label stays empty, without the default', asCleanText('   ', 'none'), ''],
    ['only a missing label gets the translated default', asLabel('', 'Коллега'), ''],
    ['the default label is translated', asLabel(undefined, 'Коллега'), 'Teammate'],
    ['a number as text is no number', asNumber('5', 1), 1],
    ['an endless number is no number', asNumber(Number.POSITIVE_INFINITY), 0],
    ['only true is true', [asTrue(true), asTrue('true'), asTrue(1)], [true, false, false]],
    ['an id keeps its blanks', nonEmptyText(' '), ' '],
    ['an empty id is none', nonEmptyText(''), null],
    ['a name may be a number', asName(12), '12'],
    ['a time in milliseconds', parseTimestamp(5), 5],
    ['a time as a date text', parseTimestamp('1970-01-01T00:00:01Z'), 1000],
    ['a time that is no date', parseTimestamp('soon'), null],
    ['a web address is normalised', httpUrlOrNull('HTTPS://Example.com'), 'https://example.com/'],
    ['a script is no web address', httpUrlOrNull('javascript:alert(1)'), null],
    ['a path is no web address', httpUrlOrNull('/docs'), null],
    ['a cut never halves a character', cutText('ab😀', 3), 'ab'],
    ['a list has no fields', hasFields([1]), false],
  ])('follows the rule: %s', (_rule, result, expected) => {
    expect(result).toEqual(expected);
  });
});

it('applies the limit of collect() after dropping invalid entries', () => {
  expect(collect(['', 'a', 1, 'b', 'c'], nonEmptyText, 2)).toEqual(['a', 'b']);
});

it('ignores a "__proto__" key in collectEntries()', () => {
  const entries = collectEntries(JSON.parse('{"__proto__": {"a": 1}, "b": 2}'), (value) => value);
  expect(Object.getPrototypeOf(entries)).toBe(Object.prototype);
  expect(entries).toEqual({ b: 2 });
});
