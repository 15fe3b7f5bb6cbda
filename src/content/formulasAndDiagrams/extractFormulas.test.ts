/*
 * Tests which dollar signs and escaped brackets count as formulas, and that putting the formulas
 * back restores the text exactly. Prices, code and addresses are the main sources of false
 * matches, so they have cases of their own.
 */
import { describe, expect, it } from 'vitest';
import { extractFormulas, restoreFormulas } from './extractFormulas';
import { splitOpenFormula } from './splitOpenFormula';

/** Returns the formulas of a text, with display formulas between double dollar signs. */
const formulasIn = (text: string) =>
  extractFormulas(text).formulas.map(({ tex, display }) => (display ? `$$${tex}$$` : tex));

describe('other uses of dollar signs', () => {
  // A dollar sign before a space cannot open a formula, and one before a digit cannot close it. In
  // "$5 here or 7$", the words between the numbers reveal prices. A blank line or a cell border
  // also ends an open formula.
  it.each([
    '$5 and $10',
    'US$5 and A$ 10',
    'from $$ to $$',
    '$$–$$$ places',
    '$$ – cheap\n$$ – also cheap',
    'a $ b$ c',
    'it costs $5\n\nor 7$ there',
    'it costs $5 here or 7$ there',
    'already \\$5',
    '$5/month, $10/month',
    '| A$ | B$ |\n|---|---|\n| $5|7$ |',
    'see https://a.example/?a=$x$ and https://a.example/$b',
  ])('finds no formula in %j', (text) => {
    expect(extractFormulas(text)).toEqual({ text, formulas: [] });
  });
});

describe('formulas', () => {
  // In the table, "$P(A|B)$" makes three cells in a table of two columns, so its bar belongs to
  // the formula. The row with "$a|b$" has exactly two cells, so there the bar separates them. In
  // the quote, one marker per line is removed, which leaves the inner one before "b".
  it.each([
    ['where $x^2$ is', ['x^2']],
    ['$x$ for $5', ['x']],
    ['$$E=mc^2$$', ['$$E=mc^2$$']],
    ['$$\na\n\nb\n$$', ['$$a\n\nb$$']],
    ['so $$x$$ follows', ['x']],
    ['$\\$5 \\times 3$ is $\\text{the $n$th}$', ['\\$5 \\times 3', '\\text{the $n$th}']],
    ['$$ a = b\n+ c $$', ['$$a = b\n+ c$$']],
    ['So: $$\na = b\n$$', ['$$a = b$$']],
    ['1. a\n   $$\n   a = b\n   $$\n2. b', ['$$a = b$$']],
    ['> $$\n> a\n> > b\n> $$', ['$$a\n > b$$']],
    ['so \\( x^2 \\) costs $5', ['x^2']],
    ['\\[ E = mc^2 \\]', ['$$E = mc^2$$']],
    ['So we get: \\[ x = 1 \\\\[2pt] y \\] and on', ['$$x = 1 \\\\[2pt] y$$']],
    ['| $|x|$ | b |\n|---|---|\n| $P(A|B)$ | $5 |\n| $a|b$ |', ['|x|', 'P(A|B)']],
    ['he \\[sic\\] said\n\\[sic\\]', []],
    ['\\(a', []],
  ])('are found in %j', (text, formulas) => {
    expect(formulasIn(text)).toEqual(formulas);
    const taken = extractFormulas(text);
    // Trimming and removed quote markers affect only the TeX, so the stored source must still give
    // back each character.
    expect(restoreFormulas(taken.text, taken.formulas)).toBe(text);
  });

  it('are also found after code', () => {
    const text =
      '- ```sh\n  echo $HOME $x$\n  ```\n- so $a$\n\n  ~~~\n  $b$\n  ~~~\n  $$\n  c\n  $$';
    expect(formulasIn(text)).toEqual(['a', '$$c$$']);
  });

  it('are not found inside code', () => {
    const text =
      '`$x$` and ``$a`` cost $5\n```sh\necho $HOME $x$\n```\n- ~~~tex\n  \\[ a = b \\]\n  ~~~\n`\\(x\\)`';
    expect(formulasIn(text)).toEqual([]);
  });
});

// Long runs of opening marks would expose patterns that backtrack, because their running time
// would grow much faster than the text. Some parts, such as "$a", do form formulas when repeated,
// so the check compares the restored text.
it('handles 100,000 unclosed marks without changing the text', () => {
  for (const part of [
    '$',
    '$a',
    '$$',
    '$$a',
    '`',
    '`$',
    '~~~\n',
    '$ a',
    '\\[',
    '\\[a=',
    '\\(a',
    '$\\text{',
    '- ',
  ]) {
    const text = part.repeat(100_000);
    const taken = extractFormulas(text);
    expect(restoreFormulas(taken.text, taken.formulas), part).toBe(text);
    // Only has to finish in reasonable time, so its result is not checked.
    splitOpenFormula(text);
  }
});
