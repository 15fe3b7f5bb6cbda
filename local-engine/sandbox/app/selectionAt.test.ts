/*
 * Checks `selectionAt` for one, two and three presses at offset 3, drawing a caret as `|` and a
 * selection in square brackets.
 */
import { expect, test } from 'vitest';
import { selectionAt } from './selectionAt';

test.each([
  [1, 'Bar|celona 2 days'],
  [2, '[Barcelona] 2 days'],
  [3, '[Barcelona 2 days]'],
])('%i presses in a word select as browsers do', (presses, shown) => {
  const text = 'Barcelona 2 days';
  const [from, to] = selectionAt(text, 3, presses);
  const inner = from === to ? '|' : `[${text.slice(from, to)}]`;
  expect(text.slice(0, from) + inner + text.slice(to)).toBe(shown);
});
