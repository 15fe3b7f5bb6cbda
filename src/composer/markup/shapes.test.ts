/*
 * Draws a marker and an arrow on a fake context that records widths and x coordinates, to check
 * that strokes grow with the picture width.
 */
import { expect, it, vi } from 'vitest';
import { drawShape, getStrokeScale, type Shape } from './shapes';

it.each([
  [600, 6, 18],
  [1800, 12, 36],
])('scales the strokes to a picture %i pixels wide', (width, marker, head) => {
  const lines: number[][] = [];
  const surface = {
    save: vi.fn(),
    restore: vi.fn(),
    stroke: vi.fn(),
    fill: vi.fn(),
    // Starts a new list per path, so the last one holds the arrow head.
    beginPath: () => lines.push([]),
    lineTo: (x: number) => lines.at(-1)?.push(x),
    lineWidth: 0,
  };
  const draw = (tool: Shape['tool']) => {
    const points = [
      { x: 0, y: 5 },
      { x: 100, y: 5 },
    ];
    const context = surface as unknown as CanvasRenderingContext2D;
    drawShape(context, { tool, color: '#ff3b30', points }, getStrokeScale(width));
  };
  draw('marker');
  expect(surface.lineWidth).toBe(marker);
  draw('arrow');
  const [tip = 0, corner = 0] = lines.at(-1) ?? [];
  // The first x is the tip and the second a corner of the head.
  expect(tip - corner).toBeCloseTo(head * Math.cos(0.45));
});
