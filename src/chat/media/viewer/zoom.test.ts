/*
 * Checks the zoom arithmetic of the image viewer without a DOM, using plain numbers for the view,
 * frame and picture. The step and wheel functions only propose a zoom, so their results go through
 * fitView, which sets the limits.
 */
import { expect, it } from 'vitest';
import { applyGesture, fitView, stepZoom, wheelZoom } from './zoom';

/**
 * At zoom 1 the picture fills the height of the frame but not its width, so the two axes reach
 * their limits at different zooms.
 */
const sizes = { frame: { width: 800, height: 600 }, picture: { width: 300, height: 600 } };

it('zooms in steps up to the maximum, and back to the whole picture', () => {
  const shown = [1];
  const press = (factor: number) => {
    const zoom = stepZoom(shown.at(-1) ?? 1, factor);
    shown.push(fitView({ zoom, x: 0, y: 0 }, sizes).zoom);
  };
  for (let count = 0; count < 9; count += 1) press(1.25);
  // Each step starts from the rounded zoom before it: 1.25 * 1.25 = 1.5625 becomes 1.56. The ninth
  // step asks for 7.44 and is cut to 6.
  expect(shown).toEqual([1, 1.25, 1.56, 1.95, 2.44, 3.05, 3.81, 4.76, 5.95, 6]);
  // 1.01 * 0.8 gives 0.81, which is raised to 1, and zoom 1 also drops the offset of 40.
  expect(fitView({ zoom: stepZoom(1.01, 0.8), x: 40, y: 40 }, sizes)).toEqual({
    zoom: 1,
    x: 0,
    y: 0,
  });
  expect(fitView({ zoom: wheelZoom(1, 90), x: 0, y: 0 }, sizes).zoom).toBe(1);
  expect(fitView({ zoom: Number.NaN, x: 9, y: 9 }, sizes).zoom).toBe(1);
});

// The limit is half of what overhangs the frame. At zoom 2 the width of 600 fits into 800, so x is
// 0, and the height of 1200 leaves (1200 - 600) / 2 = 300.
it.each([
  ['a side smaller than the frame stays centred', 2, { x: 0, y: -300 }],
  ['a larger picture stops at its edges', 4, { x: 200, y: -900 }],
])('limits how far the picture can be moved: %s', (_case, zoom, place) => {
  expect(fitView({ zoom, x: 5000, y: -5000 }, sizes)).toEqual({ zoom, ...place });
});

it('keeps the point between two fingers under them during a pinch', () => {
  const start = { zoom: 2, x: 30, y: -10 };
  const from = [
    { x: 80, y: 0 },
    { x: 120, y: 0 },
  ];
  const to = [
    { x: 60, y: 20 },
    { x: 140, y: 20 },
  ];
  // The fingers move from 40 to 80 apart, which doubles the zoom, while their midpoint moves from
  // (100, 0) to (100, 20).
  const end = applyGesture(start, from, to);
  const getImagePoint = (view: typeof start, x: number, y: number) => [
    (x - view.x) / view.zoom,
    (y - view.y) / view.zoom,
  ];
  expect(end.zoom).toBe(4);
  // Both sides are the image point (35, 5).
  expect(getImagePoint(end, 100, 20)).toEqual(getImagePoint(start, 100, 0));
  expect(applyGesture(start, [{ x: 0, y: 0 }], [{ x: 7, y: 8 }])).toEqual({
    zoom: 2,
    x: 37,
    y: -2,
  });
});
