/*
 * Checks the menu position against all four sides of a 400 by 800 viewport.
 */
import { expect, it } from 'vitest';
import { placeMenu } from './placeMenu';

const menu = { width: 200, height: 300 };
const viewport = { width: 400, height: 800 };

// Below: 132 + 6 = 138. Near the lower edge, 738 + 300 passes 792, so the top is 700 - 6 - 300 =
// 394.
it.each([
  ['below its button', { top: 100, bottom: 132, right: 390 }, { left: 190, top: 138 }],
  [
    'above its button near the lower edge',
    { top: 700, bottom: 732, right: 390 },
    { left: 190, top: 394 },
  ],
  ['inside the left edge', { top: 100, bottom: 132, right: 50 }, { left: 8, top: 138 }],
  ['inside the right edge', { top: 100, bottom: 132, right: 400 }, { left: 192, top: 138 }],
])('places a menu %s', (_, button, expected) => {
  expect(placeMenu(button, menu, viewport)).toEqual(expected);
});
