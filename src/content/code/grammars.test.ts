/*
 * Tests that language names are trimmed and lowercased before the lookup, and that unknown names,
 * even "constructor", give undefined.
 */
import { expect, it } from 'vitest';
import { grammarForSeq59 } from './grammars';

it.each([
  ['TS', 'typescript'],
  [' c++ ', 'cpp'],
  ['html', 'html'],
  ['svg', 'xml'],
  ['log', 'text'],
  ['', 'text'],
  ['typ', undefined],
  ['constructor', undefined],
])('maps the code language %j to the grammar %s', (language, grammar) => {
  expect(grammarForSeq59(language)).toBe(grammar);
});
