/*
 * Drives the gesture handler with plain pointer objects instead of DOM events. Each test starts
 * with a fresh handler over a picture of 400 × 300, and checks both the view and the returned
 * claims, which decide whether an event may reach the remote screen.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { ZoomView } from '../../shell/kit/zoomView';
import { createZoomPan } from './zoomPan';

const settled = vi.fn<(view: ZoomView) => void>();
let canMousePan: boolean;
let pan: ReturnType<typeof createZoomPan>;

beforeEach(() => {
  settled.mockClear();
  canMousePan = false;
  // The corner has to include the pan, because the handler subtracts it again to find the fixed
  // origin (100, 50).
  const corner = () => {
    const { x, y } = pan.view.get();
    return { x: 100 + x, y: 50 + y };
  };
  pan = createZoomPan({
    size: () => ({ width: 400, height: 300 }),
    corner,
    mousePans: () => canMousePan,
    onChange: settled,
  });
});

const at = (
  pointerId: number,
  clientX: number,
  clientY: number,
  pointerType = 'touch',
  button = 0,
) => ({
  ...{ pointerId, clientX, clientY, pointerType, button },
});
const view = () => pan.view.get();

/**
 * Places two fingers around the center of the picture and moves them from a distance of 100 to
 * `spread`.
 */
function pinch(spread: number): void {
  pan.down(at(1, 250, 200));
  expect(pan.down(at(2, 350, 200))).toBe(true);
  // The fingers move one after the other. Each move is calculated from the view at the start of
  // the pinch, so the step between them leaves no trace.
  pan.move(at(1, 300 - spread / 2, 200));
  expect(pan.move(at(2, 300 + spread / 2, 200))).toBe(true);
}

// The columns are the final distance, the zoom during the pinch and the zoom after it. A distance
// of 60 asks for 0.6, which is shown as 1 − 0.4 × 0.25 = 0.9 and returns to 1.
it.each([
  ['a small movement is ignored at the end', 103, 1.03, 1],
  ['to double size', 200, 2, 2],
  ['beyond the maximum', 600, 4.5, 4],
  ['below the minimum', 60, 0.9, 1],
])('zooms with two fingers: %s', (_, spread, shown, kept) => {
  pinch(spread);
  expect(view().zoom).toBeCloseTo(shown);
  expect(settled).not.toHaveBeenCalled();
  expect(pan.up({ pointerId: 1 })).toBe(true);
  expect(view().zoom).toBe(kept);
  expect(settled).toHaveBeenCalledOnce();
  // The remaining finger does nothing until it is lifted too.
  const { x } = view();
  expect(pan.move(at(2, 0, 0))).toBe(true);
  expect(view().x).toBe(x);
  expect(pan.up({ pointerId: 2 })).toBe(true);
  expect(pan.down(at(3, 300, 200))).toBe(false);
});

it('keeps the point between two fingers in place during a pinch', () => {
  pinch(200);
  // The picture stays centered.
  expect(view()).toEqual({ zoom: 2, x: -200, y: -150 });
});

it('ignores the mouse until the picture is zoomed in and mouse panning is allowed', () => {
  const click = () => {
    // The array runs all three calls before `some` looks at them, so the pointer is lifted even if
    // the press was claimed.
    const claims = [
      pan.down(at(1, 300, 200, 'mouse')),
      pan.move(at(1, 330, 200, 'mouse')),
      pan.up({ pointerId: 1 }),
    ];
    return claims.some(Boolean);
  };
  expect(click()).toBe(false);
  pan.setZoomAt(2);
  expect(click()).toBe(false);
  canMousePan = true;
  expect(click()).toBe(true);
  expect(view().x).toBe(-170);
  canMousePan = false;
  expect(pan.down(at(1, 300, 200, 'mouse', 1))).toBe(true);
});

it('pans a zoomed picture only after the finger has moved a few pixels', () => {
  pan.setZoomAt(2);
  expect(pan.down(at(1, 300, 200))).toBe(false);
  expect(pan.move(at(1, 305, 200))).toBe(false);
  // The distance from the press is 15, but the pan starts from the last position: 315 − 305 = 10,
  // from −200 to −190.
  expect(pan.move(at(1, 315, 200))).toBe(true);
  expect(view().x).toBe(-190);
});

it('scrolls a zoomed picture to its edge, then lets the page scroll', () => {
  expect(pan.scroll({ x: 10, y: 0 })).toBe(false);
  pan.setZoomAt(2, { x: 100, y: 50 });
  expect(view()).toEqual({ zoom: 2, x: 0, y: 0 });
  // The offset stops at 400 − 800 = −400, so the next scroll changes nothing and is not claimed.
  expect(pan.scroll({ x: 900, y: 0 })).toBe(true);
  expect(pan.scroll({ x: 10, y: 0 })).toBe(false);
  pan.setZoomAt(1.0005);
  expect(view()).toEqual({ zoom: 1, x: 0, y: 0 });
});
