/*
 * Builds the outline of a ring around its centre: straight segments between superellipse points,
 * or a single circular arc if the aperture is 2.
 */
import { type Point, superellipsePoints } from '../model/geometry';
import type { EyeRingSpec } from '../model/types';

const radians = Math.PI / 180;
const formatPoint = ({ x, y }: Point) => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** Returns the SVG path of a ring, or null if it is a plain circle. */
export function eyeRingPath(
  { cx, cy, start, span }: Pick<EyeRingSpec, 'cx' | 'cy' | 'start' | 'span'>,
  radius: number,
  aperture: number,
): string | null {
  const isClosed = span >= 360;
  if (aperture !== 2) {
    const points = superellipsePoints(cx, cy, radius, aperture, start, 0, span, 56);
    return `M${points.map(formatPoint).join('L')}${isClosed ? 'Z' : ''}`;
  }
  // An SVG arc whose start and end coincide is not drawn, so the caller has to use a circle
  // element.
  if (isClosed) return null;
  const pointAt = (angle: number) =>
    formatPoint({
      x: cx + radius * Math.cos(angle * radians),
      y: cy + radius * Math.sin(angle * radians),
    });
  const size = radius.toFixed(2);
  // The large-arc flag is needed above 180 degrees; without it, a span of 270 would be drawn as
  // the short way round. The sweep flag 1 follows growing angles, which is clockwise on screen.
  return `M${pointAt(start)}A${size} ${size} 0 ${span > 180 ? 1 : 0} 1 ${pointAt(start + span)}`;
}
