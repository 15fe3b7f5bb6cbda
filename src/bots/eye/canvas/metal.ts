/*
 * Mixes RGB colours and formats them for the canvas. The ramp places three palette colours and
 * white at fixed stops. A position selects two neighbouring stops, and their colours are mixed by
 * its distance from the first.
 */
import { type Color, parseHexColor } from '../../../shell/theme/parseHexColor';
import type { EyeFamily } from '../model/eyeFamilies';
import { lerp } from '../model/geometry';

export const mixColors = (from: Color, to: Color, fraction: number): Color => [
  lerp(from[0], to[0], fraction),
  lerp(from[1], to[1], fraction),
  lerp(from[2], to[2], fraction),
];

export function formatRgba(color: Color, alpha: number): string {
  // Tiny and negative values become 0 and values above 1 become 1, so the text stays a valid
  // opacity.
  const opacity = alpha < 0.002 ? '0' : alpha > 1 ? '1' : alpha.toFixed(3);
  return `rgba(${color.map(Math.trunc).join(',')},${opacity})`;
}

/** Returns the colour of a polished metal ring at a position. 0 and 1 are the same position. */
export function createMetalRamp(palette: EyeFamily): (position: number) => Color {
  const hi = parseHexColor(palette.hi);
  const mid = parseHexColor(palette.mid);
  const lo = parseHexColor(palette.lo);
  const stops: [number, Color][] = [
    [0, lo],
    [0.1, mid],
    [0.16, hi],
    [0.19, [255, 255, 255]],
    [0.23, hi],
    [0.32, mid],
    [0.55, lo],
    [0.78, mid],
    [1, lo],
  ];
  return (position) => {
    // Position 0.05 finds the stop at 0.1, which gives an equal mix of `lo` and `mid`. Index 0 is
    // skipped, because the mix needs a stop before the found one.
    const found = stops.findIndex(([at], index) => index > 0 && at >= position);
    const index = found < 0 ? stops.length - 1 : found;
    const [from, first] = stops[index - 1] ?? [0, lo];
    const [to, second] = stops[index] ?? [1, lo];
    return mixColors(first, second, (position - from) / (to - from));
  };
}
