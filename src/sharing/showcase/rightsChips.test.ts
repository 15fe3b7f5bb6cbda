/*
 * Checks how rights lines are split, coloured, deduplicated, ordered and capped, with chips
 * reduced to text, tone and icon.
 */
import { expect, it } from 'vitest';
import { listingRightsChips } from './rightsChips';

const chipsOf = (disclosure: string, rights: string[]) =>
  listingRightsChips({ disclosure, rights }).map(({ text, tone, icon }) => [text, tone, icon]);

it('splits a long rights line, and keeps the tone of the line for each part', () => {
  expect(chipsOf('live_expert', ['The author can see the chat · With the bot'])).toEqual([
    ['The author can see the chat', 'warn', 'eye'],
    ['With the bot', 'warn', 'chat'],
  ]);
  // This line is exactly 38 characters long, which is still within the limit, so it stays one
  // chip.
  expect(chipsOf('', ['Author can see the chat · With the bot'])).toHaveLength(1);
});

it('sorts important rights first, removes duplicates and shows at most four', () => {
  // "two" and "Two" share one chip. With the private line that leaves five, so "Four" is cut.
  const plain = ['one', 'two', 'Two', 'three', 'four'];
  expect(chipsOf('local_private', [...plain, 'Автор не видит ваш чат'])).toEqual([
    ['Автор не видит ваш чат', 'ok', 'lock'],
    ['One', 'default', null],
    ['Two', 'default', null],
    ['Three', 'default', null],
  ]);
});
