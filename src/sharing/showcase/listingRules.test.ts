/*
 * Checks how a listing is presented: its icon, its cover and the chips made from its rights lines.
 * The icon and cover cases pass plain fields, while the chip cases go through chipsOf, which
 * reduces each chip to text, tone and icon.
 */
import { expect, it } from 'vitest';
import { listingCoverUrl, listingTheme } from './listingImages';
import { listingRightsChips } from './rightsChips';

it.each([
  ['hr-hiring-copilot', '', 'users'],
  ['second-opinion', '', 'code'],
  ['hotel-help', 'legal', 'compass'],
  ['poems', 'Fun', 'bot'],
])('shows %s in the category "%s" with the icon %s', (slug, category, theme) => {
  expect(listingTheme({ slug, category })).toBe(theme);
});

it.each([
  ['engineering-pack', 'https://a.example/x.png', '', /^\/marketplace\/covers\/.*engineering-pack/],
  ['own', 'https://a.example/x.png', '/b.png', /^https:\/\/a\.example\/x\.png$/],
  ['own', 'http://a.example/x.png', '/b.png', /^\/b\.png$/],
])('selects the cover of %s from "%s" or "%s"', (slug, cover, avatar, expected) => {
  expect(listingCoverUrl({ slug, cover, avatar })).toMatch(expected);
});

it('shows no cover from an unsafe address', () => {
  const cover = 'http://a.example/x.png';
  expect(listingCoverUrl({ slug: 'own', cover, avatar: 'javascript:alert(1)' })).toBeNull();
});

/**
 * Keeps the order of the chips, so the comparisons below also check sorting.
 */
const chipsOf = (disclosure: string, rights: string[]) =>
  listingRightsChips({ disclosure, rights }).map(({ text, tone, icon }) => [text, tone, icon]);

it('splits a long rights line, and keeps the tone of the line for each part', () => {
  expect(chipsOf('live_expert', ['The author can see the chat · With the bot'])).toEqual([
    ['The author can see the chat', 'warn', 'eye'],
    ['With the bot', 'warn', 'chat'],
  ]);
  // This line has 38 characters and stays whole, while the 42 characters of the line above are
  // split at the dot.
  expect(chipsOf('', ['Author can see the chat · With the bot'])).toHaveLength(1);
});

// Six lines become four chips: the privacy line moves from last to first, "two" and "Two" count as
// one, and "four" falls outside the limit. The plain texts also get a capital first letter.
it('sorts important rights first, removes duplicates and shows at most four', () => {
  const plain = ['one', 'two', 'Two', 'three', 'four'];
  expect(chipsOf('local_private', [...plain, 'Автор не видит ваш чат'])).toEqual([
    ['Автор не видит ваш чат', 'ok', 'lock'],
    ['One', 'default', null],
    ['Two', 'default', null],
    ['Three', 'default', null],
  ]);
});
