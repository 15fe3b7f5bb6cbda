/*
 * Checks `completeMarkdown` on text cut off at any point of a stream: unfinished syntax is closed
 * or dropped, while finished or ambiguous text comes back as it was. A last test feeds in very
 * long runs of opening markers.
 */
import { describe, expect, it } from 'vitest';
import { completeMarkdown } from './completeMarkdown';

describe('an unfinished block', () => {
  it.each([
    ['some **bold', 'some **bold**'],
    ['some **bold ', 'some **bold**'],
    ['some **bold*', 'some **bold**'],
    ['some **', 'some'],
    ['***both', '***both***'],
    ['**a _b', '**a _b_**'],
    ['~~gone', '~~gone~~'],
    ['`code with **stars', '`code with **stars`'],
    ['**see `cod', '**see `cod`**'],
    ['a `', 'a'],
    ['see [the do', 'see the do'],
    ['see [the docs]', 'see the docs'],
    ['see [the docs](https://exa', 'see the docs'],
    ['see ![a cat](https://exa', 'see a cat'],
    ['see [the `docs`][1', 'see the `docs`'],
    ['as said [1]', 'as said [1]'],
    ['Items:\n-', 'Items:'],
    ['Items:\n1', 'Items:'],
    ['- one\n- [ ]', '- one'],
    ['text\n#', 'text'],
    ['a<br', 'a'],
    ['| City | Re', '| City | Re|\n|---|---|'],
    ['Flats:\n| City | Rent |\n| -', 'Flats:\n| City | Rent |\n|---|---|'],
    ['| a | b |\n|---|---|\n| 1 | **2', '| a | b |\n|---|---|\n| 1 | **2**'],
    ['```js\nlet a;\n``', '```js\nlet a;'],
    ['$$\nx^2', '$$\nx^2\n$$'],
  ])('completes %j to %j', (text, completed) => {
    expect(completeMarkdown(text)).toBe(completed);
  });
});

// A last line of one or two digits may be a list number and is dropped, but `1984` has four and
// stays.
it.each([
  'finished **bold**, `code` and [a link](https://a.example/x_(y)).',
  'snake_case and 2*3 = 6',
  '- **done**\n- more',
  'an [aside] in brackets, and 5 * 3',
  'a \\*star',
  'call [it](with some words',
  '```js\nconst a = `x',
  '| a | b |\n|---|---|\n| 1 | 2 |',
  'The year was\n1984',
])('leaves %j unchanged', (text) => {
  expect(completeMarkdown(text)).toBe(text);
});

it('handles 50,000 unclosed markers without hanging', () => {
  for (const part of ['[', '*a ', '`a', '](', '**a [', '_a*', '~~a', '| ', '``` ', '(', '[a](b ']) {
    // The leading `x` keeps the text from starting with a fence or a table row, so the repeated
    // markers are handled as inline text.
    const text = `x${part.repeat(50_000)}`;
    // A few trailing characters may be dropped, but the bulk of the text must survive.
    expect(completeMarkdown(text).length, part).toBeGreaterThan(text.length * 0.9);
  }
});
