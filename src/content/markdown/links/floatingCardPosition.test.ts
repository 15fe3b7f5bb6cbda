/*
 * Checks where a card 200 wide lands in a viewport of 1000 by 600, for anchors in the middle and
 * near the edges.
 */
import { expect, it } from 'vitest';
import { floatingCardPosition } from './floatingCardPosition';

it.each([
  ['above the link', { left: 100, top: 300, bottom: 320, width: 40 }, 100, { left: 20, top: 192 }],
  [
    'below a link near the top edge',
    { left: 100, top: 20, bottom: 40, width: 40 },
    100,
    { left: 20, top: 48 },
  ],
  [
    'inside the right edge',
    { left: 950, top: 300, bottom: 320, width: 40 },
    100,
    { left: 792, top: 192 },
  ],
  [
    'at the top if it fits neither above nor below',
    { left: 0, top: 300, bottom: 320, width: 9 },
    590,
    { left: 8, top: 8 },
  ],
])('places a card %s', (_name, anchor, height, expected) => {
  // A card 590 high gets 300 - 8 - 590 = -298 above and min(328, 2) = 2 below, which is raised to
  // the gap of 8.
  const position = floatingCardPosition(
    anchor,
    { width: 200, height },
    { width: 1000, height: 600 },
  );
  expect(position).toMatchObject(expected);
});
