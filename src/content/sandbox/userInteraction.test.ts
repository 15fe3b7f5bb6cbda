import { expect, test } from 'vitest';
import { hasAppInteraction } from './userInteraction';

const never = Number.POSITIVE_INFINITY;

test.each([
  ['nothing', never, never, never, false],
  ['a press', 100, never, never, true],
  ['a press long ago', 6000, never, never, false],
  ['a key', never, 100, never, true],
  ['a key after the app took the focus from a text field', never, 100, 900, false],
  ['a key there, with a press in the app before that', 9000, 100, 900, false],
  ['a key after a press moved the focus', 9050, 100, 9000, true],
])('checks for a recent user interaction: %s', (_, sincePress, sinceKey, sinceTaken, expected) => {
  expect(hasAppInteraction({ sincePress, sinceKey }, sinceTaken)).toBe(expected);
});
