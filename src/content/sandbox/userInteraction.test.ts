/*
 * Checks which ages of clicks, key presses and focus moves count as recent interaction.
 */
import { expect, test } from 'vitest';
import { hasAppInteraction } from './userInteraction';

/**
 * The age of an event that has not happened.
 */
const never = Number.POSITIVE_INFINITY;

// In the last row, 9050 is within 9000 + 1000, so the key counts. In the row before, 9000 exceeds
// 1900.
test.each([
  ['none', never, never, never, false],
  ['a recent click in the app', 100, never, never, true],
  ['a click long ago', 6000, never, never, false],
  ['a recent key press', never, 100, never, true],
  ['a key press after the focus moved from a text field to the app', never, 100, 900, false],
  ['a key press after the focus moved, with a click long before that', 9000, 100, 900, false],
  ['a key press after a click in the app moved the focus', 9050, 100, 9000, true],
])('checks for a recent user interaction: %s', (_, sincePress, sinceKey, sinceTaken, expected) => {
  expect(hasAppInteraction({ sincePress, sinceKey }, sinceTaken)).toBe(expected);
});
