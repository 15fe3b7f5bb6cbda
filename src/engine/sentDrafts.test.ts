import { expect, it } from 'vitest';
import { isSent } from './sentDrafts';

it.each([
  ['Plan', 'Plan', true],
  ['Plan\n', 'Plan\n\nWork until it is done.', true],
  ['Plan', 'Plan B', false],
  [' ', '', false],
])('compares the draft %j with the sent text %j', (draft, text, result) => {
  expect(isSent(draft, ['Hello', text])).toBe(result);
});
