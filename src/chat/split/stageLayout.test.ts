/*
 * Checks the column limits and the choice between a single chat, two chats and a canvas, using
 * plain numbers without rendering.
 */
import { expect, it } from 'vitest';
import { clampSplitRatio, computeStageLayout } from './stageLayout';

// Two columns of 380 px need more than 760 px, so 700 px gives an even split. At 1000 px the share
// stays between 380 / 1000 = 0.38 and 1 - 0.38 = 0.62.
it.each([
  [0.9, 700, 0.5],
  [0.9, 1000, 0.62],
  [0, 1000, 0.38],
  [0.45, 1000, 0.45],
  [Number.NaN, 1000, 0.5],
])('limits the split ratio %f at a width of %i px to %f', (ratio, width, share) => {
  expect(clampSplitRatio(ratio, width)).toBeCloseTo(share);
});

const wide = {
  viewport: 1200,
  stageWidth: 900,
  isSplit: true,
  isCanvasOpen: false,
  isCanvasExpanded: false,
  ratio: 0.5,
  canvasWidth: null,
};

// Each case changes a few facts of the wide layout and compares only the fields it names. A
// requested canvas of 800 px shrinks to 540, which leaves 360 of the 900 px for the chat.
it.each([
  ['two chats', {}, { mode: 'split', isCanvasSheet: false }],
  [
    'a canvas in place of the second chat',
    { isCanvasOpen: true },
    { mode: 'canvas', canvasWidth: 432 },
  ],
  [
    'a canvas limited by the minimum width of the chat',
    { isCanvasOpen: true, canvasWidth: 800 },
    { canvasWidth: 540 },
  ],
  [
    'an expanded canvas without the chat',
    { isCanvasOpen: true, isCanvasExpanded: true },
    { isChatHidden: true },
  ],
  [
    'a canvas as a sheet in a narrow window',
    { viewport: 1023, isSplit: false, isCanvasOpen: true, isCanvasExpanded: true },
    { mode: 'single', isCanvasSheet: true, isChatHidden: false },
  ],
])('computes the layout for %s', (_name, facts, layout) => {
  expect(computeStageLayout({ ...wide, ...facts })).toMatchObject(layout);
});
