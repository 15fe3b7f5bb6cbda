/*
 * Checks the size arithmetic with plain numbers, without a canvas.
 */
import { expect, it } from 'vitest';
import { getCanvasSize, nextScale } from './encodeImage';

it('limits the canvas size, and scales a picture down to the upload limit', () => {
  const photo = { width: 4032, height: 3024 };
  expect(getCanvasSize(photo)).toEqual(photo);
  const { width, height } = getCanvasSize({ width: 8064, height: 6048 });
  expect(width * height).toBeLessThanOrEqual(4096 * 4096);
  expect(width / height).toBeCloseTo(4 / 3, 2);
  // sqrt(10 / 40) * 0.95 is 0.475. For 10.1 bytes the formula gives about 0.945, so the cap of 0.9
  // applies.
  expect(nextScale(40, 10)).toBeCloseTo(0.475);
  expect(nextScale(10.1, 10)).toBe(0.9);
});
