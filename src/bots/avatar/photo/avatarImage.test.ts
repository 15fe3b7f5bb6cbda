/*
 * Checks the crop geometry and the refusals that need no decoded image.
 */
import { expect, it } from 'vitest';
import { checkAvatarFile, cropAvatarSquare, getCropSquare } from './avatarImage';

it('crops the middle of a wide photo and the upper part of a tall one', () => {
  // The 400 spare pixels are split 160 above and 240 below.
  expect(getCropSquare(1200, 1600)).toEqual({ side: 1200, x: 0, y: 160 });
  expect(getCropSquare(1600, 1200)).toEqual({ side: 1200, x: 200, y: 0 });
});

it.each([
  ['image/gif', 10, 'type'],
  ['image/svg+xml', 10, 'type'],
  ['image/png', 9 * 1024 * 1024, 'size'],
  ['image/png', 0, 'decode'],
  ['image/jpeg', 8 * 1024 * 1024, undefined],
])('checks an avatar file of the type %s with %i bytes: %s', (type, size, refusal) => {
  // Exactly 8 MB is still accepted.
  expect(checkAvatarFile({ type, size })).toBe(refusal);
});

it('rejects a data URL with an unsupported image type', async () => {
  const gif = cropAvatarSquare('data:image/gif;base64,R0lGOD');
  // The type is checked before decoding, so this test needs no browser environment.
  await expect(gif).rejects.toMatchObject({ code: 'type' });
});
