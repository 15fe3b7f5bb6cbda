/*
 * Checks which text the user gets for each kind of save error.
 */
import { expect, it } from 'vitest';
import { memorySaveErrorText } from './memorySaveErrorText';

it.each([
  [409, /^The file changed while/],
  [413, /^Text too large/],
  [400, /^The server didn't accept the path or text: x{160}$/],
  [0, /^No connection to Tolva/],
  [408, /^Couldn't save: x{160}$/],
])('converts a save error with status %i to a text that matches %s', (status, text) => {
  // The reason has 200 characters, so `x{160}$` matches only if it was cut to 160.
  expect(memorySaveErrorText(status, 'x'.repeat(200))).toMatch(text);
});
