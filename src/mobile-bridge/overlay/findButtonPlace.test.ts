/*
 * Checks `findButtonPlace` in a window of 1000 by 800, where each row gives controls, sheets and
 * the expected distance from the lower edge.
 */
import { expect, it } from 'vitest';
import { type Box, findButtonPlace } from './findButtonPlace';

const size = { width: 1000, height: 800 };
const box = (left: number, top: number, right: number, bottom: number): Box => ({
  left,
  top,
  right,
  bottom,
});
const composer = box(100, 700, 990, 790);

// With no control in the way the result is the edge distance, 12. The composer's top at 700 gives
// 800 - 700 + 8 = 108; the box above it, with its top at 640, then gives 800 - 640 + 8 = 168.
it.each<[string, Box[], Box[], number | null]>([
  ['stands in the corner', [], [], 12],
  ['ignores controls beside the corner', [box(0, 700, 860, 790)], [], 12],
  ['ignores controls far above the corner', [box(0, 0, 1000, 700)], [], 12],
  ['stands above a control in the corner', [composer], [], 108],
  ['stands above a control that lies above another', [box(800, 640, 990, 690), composer], [], 168],
  ['is hidden by a menu that reaches its place', [], [box(700, 500, 995, 770)], null],
  ['is hidden by a menu above a control', [composer], [box(700, 500, 995, 690)], null],
  ['is not hidden by a menu elsewhere', [composer], [box(0, 500, 300, 790)], 108],
  ['is hidden if there is no room above a control', [box(0, 30, 1000, 800)], [], null],
])('the button %s', (_, controls, sheets, place) => {
  expect(findButtonPlace(size, controls, sheets)).toBe(place);
});
