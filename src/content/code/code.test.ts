/*
 * Tests the code helpers together: grammar lookup, snippet names, line counting, the tokeniser and
 * the token cache. The tokeniser is called directly with real grammars, so no worker takes part.
 */
import { expect, it } from 'vitest';
import { createTokenCache } from './codeTokenCache';
import { countLines } from './countLines';
import { grammarForSeq59, loadGrammar } from './grammars';
import { snippetFileName } from './snippetFileName';
import { tokenise } from './syntaxColors';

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

// "C++" gets "txt" because of its plus signs, and "dockerfile" because its ten letters exceed the
// limit of eight; "mermaid" has seven and stays.
it.each([
  ['Python', 'snippet.py'],
  ['C++', 'snippet.txt'],
  ['mermaid', 'snippet.mermaid'],
  ['dockerfile', 'snippet.txt'],
  ['', 'snippet.txt'],
])('saves code in the language "%s" as %s', (language, name) => {
  expect(snippetFileName(language)).toBe(name);
});

it('counts lines without a final line break', () => {
  expect(['', 'a', 'a\n', 'a\n\n', '\n'].map(countLines)).toEqual([0, 1, 1, 2, 1]);
});

it('highlights code without losing a character', async () => {
  const code = 'const rent = "860"; // €\n\n  await save(rent, 2)\n';
  const lines = await tokenise(code, 'typescript', await loadGrammar('typescript'));
  expect(lines.map((line) => line.map(({ c }) => c).join('')).join('\n')).toBe(code);
  // Blank tokens are merged into the token before them, so the text is trimmed to give keys such
  // as "const". Each value is the light colour, a comma and the dark colour.
  const colours = Object.fromEntries(lines.flat().map(({ c, l, d }) => [c.trim(), [l, d].join()]));
  expect(colours).toMatchObject({
    const: '#CF222E,#FF7B72',
    '"860"': '#0A3069,#A5D6FF',
    '// €': '#6E7781,#8B949E',
  });
});

it('highlights several pieces of code at the same time', async () => {
  const grammar = await loadGrammar('python');
  // The second call passes no grammar. It works because jobs run in order and the first one has
  // loaded Python.
  const codes = [tokenise('return 1', 'python', grammar), tokenise('return 2', 'python')];
  for (const [line] of await Promise.all(codes)) expect(line?.[0]?.l).toBe('#CF222E');
});

it('removes the least recently used code from the cache', () => {
  const cache = createTokenCache();
  const entry = (size: number) => ({ tokens: null, size });
  for (let key = 0; key < 200; key++) cache.set(`${key}`, entry(1));
  // Reading "0" makes it the newest entry, so the 201st entry pushes out "1" instead.
  cache.get('0');
  cache.set('new', entry(1));
  expect(['0', '1', 'new'].map(cache.has)).toEqual([true, false, true]);

  const limit = 4 * 1024 * 1024;
  cache.set('too large', entry(limit + 1));
  expect(cache.has('too large')).toBe(false);
  // An entry of exactly the limit is accepted, but the total is then 200 too high, so each older
  // entry has to go.
  cache.set('large', entry(limit));
  expect(['0', 'new', 'large'].map(cache.has)).toEqual([false, false, true]);
});
