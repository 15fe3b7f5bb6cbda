/*
 * Checks which icon and which cover address a listing gets from its slug, category and picture
 * addresses.
 */
import { expect, it } from 'vitest';
import { listingCoverUrl, listingTheme } from './listingImages';

// "second-opinion" matches "code" through "sec", since words count anywhere in the text.
// "hotel-help" also matches "legal", but the compass row comes first.
it.each([
  ['hr-hiring-copilot', '', 'users'],
  ['second-opinion', '', 'code'],
  ['hotel-help', 'legal', 'compass'],
  ['poems', 'Fun', 'bot'],
])('shows %s in the category "%s" with the icon %s', (slug, category, theme) => {
  expect(listingTheme({ slug, category })).toBe(theme);
});

// A built-in slug ignores the supplied cover; otherwise an http cover gives way to the avatar.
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
