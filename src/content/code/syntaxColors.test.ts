/*
 * Tests the tokeniser with real grammars: the text survives intact, the colours come from both
 * themes, and overlapping calls work.
 */
import { expect, it } from 'vitest';
import { loadGrammar } from './grammars';
import { tokenise } from './syntaxColors';

it('highlights code without losing a character', async () => {
  const code = 'const rent = "860"; // €\n\n  await save(rent, 2)\n';
  const lines = await tokenise(code, 'typescript', await loadGrammar('typescript'));
  // The code ends with a line break, so the last line must be present and empty for the joined
  // text to match.
  expect(lines.map((line) => line.map(({ c }) => c).join('')).join('\n')).toBe(code);
  const colours = Object.fromEntries(lines.flat().map(({ c, l, d }) => [c.trim(), [l, d].join()]));
  expect(colours).toMatchObject({
    const: '#CF222E,#FF7B72',
    '"860"': '#0A3069,#A5D6FF',
    '// €': '#6E7781,#8B949E',
  });
});

it('highlights several pieces of code at the same time', async () => {
  const grammar = await loadGrammar('python');
  const codes = [tokenise('return 1', 'python', grammar), tokenise('return 2', 'python')];
  // Both results must start with the keyword colour, including the call without a grammar.
  for (const [line] of await Promise.all(codes)) expect(line?.[0]?.l).toBe('#CF222E');
});
