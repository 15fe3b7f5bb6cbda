/*
 * Runs one pixel through the photo styles and compares the rounded result. The alpha values show
 * that transparency is kept.
 */
import { expect, it } from 'vitest';
import { applyPhotoStyle } from './applyPhotoStyle';

const black = [0, 0, 0, 255];
const gray = [128, 128, 128, 9];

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
  // The source must stay unchanged, because the filter works on a copy.
  expect([...source.data]).toEqual(pixel);
});
