import { expect, test } from 'vitest';
import { wellFormedJson } from './wellFormedJson';

test.each([
  ['an emoji cut in half', '{"a":"tea \\ud83d"}', '{"a":"tea \\ufffd"}'],
  ['its other half', '["\\uDE00 tea"]', '["\\ufffd tea"]'],
  ['two first halves before a whole one', '"\\ud83d\\ud83d\\ude00"', '"\\ufffd\\ud83d\\ude00"'],
  ['a name', '{"\\ud83d":1}', '{"\\ufffd":1}'],
  ['whole characters', '"\\ud83d\\ude00 \\u00e9 😀"', '"\\ud83d\\ude00 \\u00e9 😀"'],
  ['a text about escapes', '"\\\\ud83d"', '"\\\\ud83d"'],
  ['a backslash before a half', '"\\\\\\ud83d"', '"\\\\\\ufffd"'],
])('replaces only unpaired surrogates in JSON: %s', (_, json, mended) => {
  expect(wellFormedJson(json)).toBe(mended);
});
