/*
 * Pins the parts of the photo code that need no canvas: the crop square, the refusal of files and
 * data URLs, the arithmetic of the photo styles and the mascot prompt. The GIF address is refused
 * before anything is decoded, so its case needs no image support.
 */
import { expect, it } from 'vitest';
import { applyPhotoStyle } from './applyPhotoStyle';
import { checkAvatarFile, cropAvatarSquare, getCropSquare } from './crop';
import { buildMascotPrompt } from './prompts';

it('crops the middle of a wide photo and the upper part of a tall one', () => {
  // Of the 400 spare pixels in height, 0.4 lie above the square, hence 160; spare width is halved,
  // hence 200 below.
  expect(getCropSquare(1200, 1600)).toEqual({ side: 1200, x: 0, y: 160 });
  expect(getCropSquare(1600, 1200)).toEqual({ side: 1200, x: 200, y: 0 });
});

// The limit is inclusive, so exactly 8 MiB passes, and an empty file counts as unreadable.
it.each([
  ['image/gif', 10, 'type'],
  ['image/svg+xml', 10, 'type'],
  ['image/png', 9 * 1024 * 1024, 'size'],
  ['image/png', 0, 'decode'],
  ['image/jpeg', 8 * 1024 * 1024, undefined],
])('checks an avatar file of the type %s with %i bytes: %s', (type, size, refusal) => {
  expect(checkAvatarFile({ type, size })).toBe(refusal);
});

it('rejects a data URL with an unsupported image type', async () => {
  const gif = cropAvatarSquare('data:image/gif;base64,R0lGOD');
  await expect(gif).rejects.toMatchObject({ code: 'type' });
});

const black = [0, 0, 0, 255];
const gray = [128, 128, 128, 9];

// The alpha of 9 must come back untouched. In the second vibrant case red reaches about 258.5 and
// is clamped to 255.
it.each([
  ['duotone', black, [79, 33, 40, 255]],
  ['duotone', gray, [240, 115, 47, 9]],
  ['vibrant', gray, gray],
  ['vibrant', [200, 100, 100, 255], [255, 76, 76, 255]],
  ['editorial', gray, [138, 131, 120, 9]],
  ['original', [1, 2, 3, 4], [1, 2, 3, 4]],
] as const)('the photo style %s turns the pixel %j into %j', (style, pixel, result) => {
  const source = { data: new Uint8ClampedArray(pixel), width: 1, height: 1 };
  expect([...applyPhotoStyle(source, style, '#F0732E').data]).toEqual(result);
  expect([...source.data]).toEqual(pixel);
});

it('uses defaults in the mascot prompt for an empty description and name', () => {
  expect(buildMascotPrompt(' ', 'Honey', '')).toMatch(
    /for the bot “Tolva”: playful and modern\. Main colour “Honey”/,
  );
});
