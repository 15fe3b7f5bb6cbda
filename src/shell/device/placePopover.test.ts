// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { placePopover } from './placePopover';

// jsdom does no layout, so the window size that the placement reads is set by hand.
beforeEach(() => {
  Object.defineProperty(document.documentElement, 'clientWidth', {
    value: 1200,
    configurable: true,
  });
  vi.stubGlobal('innerHeight', 800);
});

/**
 * Builds a 30 × 30 button by its right and bottom edges, inside a stage that starts at
 * `stageLeft`.
 */
function anchorAt(right: number, bottom: number, stageLeft: number): Element {
  document.body.innerHTML = '<div class="main-stage"><button></button></div>';
  const [stage, anchor] = document.querySelectorAll('.main-stage, button');
  if (!stage || !anchor) throw new Error('no anchor');
  stage.getBoundingClientRect = () => new DOMRect(stageLeft, 0, 1200 - stageLeft, 800);
  anchor.getBoundingClientRect = () => new DOMRect(right - 30, bottom - 30, 30, 30);
  return anchor;
}

// In the first case 500 − 400 = 100 would cover the sidebar, so left becomes 300 + 12 = 312. In
// the last, 790 + 10 is limited to 800 − 12 − 240 = 548.
it.each([
  ['to the right of the sidebar', anchorAt, [500, 60, 300], { left: 312, top: 70, width: 400 }],
  [
    'below its anchor, with the same right edge',
    anchorAt,
    [900, 60, 300],
    { left: 500, top: 70, width: 400 },
  ],
  [
    'inside the window if its anchor is at the lower edge',
    anchorAt,
    [900, 790, 0],
    { left: 500, top: 548, maxHeight: 240 },
  ],
])('places a popover %s', (_, place, [right = 0, bottom = 0, stage = 0], expected) => {
  expect(placePopover(place(right, bottom, stage), 400)).toMatchObject(expected);
});
