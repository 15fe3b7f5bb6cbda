/*
 * Checks the pure zoom calculations with fixed numbers: the steps and labels, the limits of a pan,
 * and the scroll that holds a focus point.
 */
import { expect, it } from 'vitest';
import { clampPan, fitScale, focalScroll, nextZoomStep, zoomAtPoint, zoomLabel } from './zoom';

it('goes to the next zoom step, and skips a step that is almost reached', () => {
  // A step within 0.01 counts as reached, so 1.49 goes on to 2 while 1.48 still stops at 1.5.
  const up = [1, 1.48, 1.49, 4, 9].map((zoom) => nextZoomStep(zoom, 'in'));
  const down = [1, 1.5, 2.5, 4].map((zoom) => nextZoomStep(zoom, 'out'));
  expect([up, down]).toEqual([
    [1.5, 1.5, 2, 4, 4],
    [1, 1, 2, 3],
  ]);
  expect([1, 1.5, 2.25, 3.96].map(zoomLabel)).toEqual(['1×', '1.5×', '2.3×', '4×']);
});

it('keeps the point under the pointer in place, and the frame covered by the picture', () => {
  const size = { width: 400, height: 300 };
  const view = zoomAtPoint({ zoom: 1, x: 0, y: 0 }, 2, { x: 100, y: 150 }, size);
  expect(view).toEqual({ zoom: 2, x: -100, y: -150 });
  // The zoom of 9 is cut to 4. The corner showed the picture's point (50, 75), which now lies 200
  // and 300 in.
  expect(zoomAtPoint(view, 9, { x: 0, y: 0 }, size)).toEqual({ zoom: 4, x: -200, y: -300 });
  expect(clampPan({ zoom: 2, x: 50, y: -900 }, size)).toEqual({ zoom: 2, x: 0, y: -300 });
  expect(clampPan({ zoom: 2, x: 50, y: 50 }, { width: 0, height: 0 })).toEqual({
    zoom: 2,
    x: 0,
    y: 0,
  });
});

it('keeps the focus point in place when the canvas grows', () => {
  expect(fitScale({ width: 640, height: 640 }, { width: 1280, height: 800 })).toBe(0.5);
  expect(fitScale({ width: 640, height: 0 }, { width: 1280, height: 800 })).toBe(1);
  // The focus is at a quarter of a canvas that starts at 40 and doubles its size.
  expect(focalScroll(140, 40, 400, 800)).toBe(60);
  // A focus left of the canvas counts as its left edge, and the scroll of −10 becomes 0.
  expect(focalScroll(10, 40, 400, 800)).toBe(0);
});
