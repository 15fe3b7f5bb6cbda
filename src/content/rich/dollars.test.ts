/*
 * Checks how dollar signs of money are told from those of formulas. Each text goes through both
 * functions, which must agree: money gets backslashes, formulas keep bare dollars.
 */
import { describe, expect, it } from 'vitest';
import { escapeDollars, hasMath } from './dollars';

describe('money', () => {
  it.each([
    ['$5 and $10', '\\$5 and \\$10'],
    ['US$5 and A$ 10', 'US\\$5 and A\\$ 10'],
    ['from $$ to $$', 'from \\$\\$ to \\$\\$'],
    ['$$–$$$ places', '\\$\\$–\\$\\$\\$ places'],
    ['a $ b$ c', 'a \\$ b\\$ c'],
    ['it costs $5\n\nor 7$ there', 'it costs \\$5\n\nor 7\\$ there'],
    ['already \\$5', 'already \\$5'],
  ])('%j is no formula', (text, escaped) => {
    expect(hasMath(text)).toBe(false);
    expect(escapeDollars(text)).toBe(escaped);
  });
});

describe('formulas', () => {
  it.each([
    ['where $x^2$ is', 'where $x^2$ is'],
    ['$x$ for $5', '$x$ for \\$5'],
    ['$$E=mc^2$$', '$$\nE=mc^2\n$$'],
    ['$$\na\n\nb\n$$', '$$\na\n\nb\n$$'],
    ['so $$x$$ follows', 'so $$x$$ follows'],
  ])('%j is one', (text, escaped) => {
    // A single formula is enough, even beside a price.
    expect(hasMath(text)).toBe(true);
    expect(escapeDollars(text)).toBe(escaped);
  });

  it('leaves the dollars of code alone', () => {
    const text = '`$x$` and ``$a`` cost $5\n```sh\necho $HOME $x$\n```\n';
    expect(hasMath(text)).toBe(false);
    // A string pattern has no groups, so the "$5" in the replacement stays literal.
    expect(escapeDollars(text)).toBe(text.replace('$5', '\\$5'));
  });
});

// Long runs of unclosed marks would expose a search that backtracks too much. Taking the
// backslashes out again must restore the text, so nothing is lost.
it('comes to an end with dollars and backticks that never close', () => {
  for (const part of ['$', '$a', '$$', '$$a', '`', '`$', '~~~\n', '$ a']) {
    const text = part.repeat(100_000);
    expect(escapeDollars(text).replaceAll('\\$', '$'), part).toBe(text);
  }
});
