/*
 * Checks the three results of eyeRingPath: null for a full circle, an arc for a part of one, and a
 * polygon for any aperture other than 2.
 */
import { expect, it } from 'vitest';
import { eyeRingPath } from './ringPath';

const ring = { cx: 100, cy: 100, start: 0, span: 360 };

it('returns no path for a closed circle', () => {
  expect(eyeRingPath(ring, 50, 2)).toBeNull();
});

// The second case spans more than 180 degrees, so its large-arc flag is 1.
it.each([
  [{ start: 0, span: 90 }, 'M150.00 100.00A50.00 50.00 0 0 1 100.00 150.00'],
  [{ start: -90, span: 270 }, 'M100.00 50.00A50.00 50.00 0 1 1 50.00 100.00'],
])('draws the arc %j', (part, path) => {
  expect(eyeRingPath({ ...ring, ...part }, 50, 2)).toBe(path);
});

it('draws a rounded square that is rotated by the start of the ring', () => {
  const points = (start: number) =>
    [...(eyeRingPath({ ...ring, start }, 50, 3) ?? '').matchAll(/([\d.]+) ([\d.]+)/g)].map(
      ([, x, y]) => Math.hypot(Number(x) - 100, Number(y) - 100),
    );
  // 56 steps make 57 points, since both ends are included. Point 7 is at 7 / 56 of 360 degrees,
  // which is 45, and lies about 56.12 from the centre.
  const straight = points(0);
  expect(straight).toHaveLength(57);
  expect(straight[0]).toBeCloseTo(50, 1);
  // At 45 degrees, a rounded square extends beyond the circle.
  expect(straight[7]).toBeCloseTo(50 * Math.SQRT2 * Math.SQRT1_2 ** (2 / 3), 1);
  expect(eyeRingPath({ ...ring, start: 90 }, 50, 3)).toMatch(/^M100\.00 150\.00L.*Z$/);
});
