// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { fitWithin } from './decodeQr';

// For 5000 by 1 the scale is 0.144. The height would round to 0, so it is raised to 1.
it.each([
  [1000, 500, 720, { width: 720, height: 360 }],
  [100, 50, 720, { width: 100, height: 50 }],
  [5000, 1, 720, { width: 720, height: 1 }],
  [0, 50, 720, { width: 0, height: 0 }],
])('scales %i by %i to fit into %i', (width, height, side, size) => {
  expect(fitWithin(width, height, side)).toEqual(size);
});
