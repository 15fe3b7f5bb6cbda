/*
 * Passes each JSON text through wellFormedJson and compares the whole result. Backslashes are
 * doubled in the rows, so the function receives the written escape with its backslash, u and four
 * digits, not the character that it stands for.
 */
import { expect, test } from 'vitest';
import { wellFormedJson } from './wellFormedJson';

test.each([
  ['the first half of an emoji', '{"a":"tea \\ud83d"}', '{"a":"tea \\ufffd"}'],
  ['the second half of an emoji', '["\\uDE00 tea"]', '["\\ufffd tea"]'],
  ['two first halves before a second half', '"\\ud83d\\ud83d\\ude00"', '"\\ufffd\\ud83d\\ude00"'],
  ['half an emoji in a property name', '{"\\ud83d":1}', '{"\\ufffd":1}'],
  [
    'complete characters stay unchanged',
    '"\\ud83d\\ude00 \\u00e9 😀"',
    '"\\ud83d\\ude00 \\u00e9 😀"',
  ],
  ['an escaped backslash before "ud83d" stays unchanged', '"\\\\ud83d"', '"\\\\ud83d"'],
  ['half an emoji after an escaped backslash', '"\\\\\\ud83d"', '"\\\\\\ufffd"'],
])('replaces only unpaired surrogates in JSON: %s', (_, json, repaired) => {
  expect(wellFormedJson(json)).toBe(repaired);
});
