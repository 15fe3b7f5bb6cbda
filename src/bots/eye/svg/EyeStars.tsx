/*
 * Scatters small circles along the spiral of the eye, with positions, sizes and colours that
 * depend only on the eye's seed and measurements.
 */
import { polarToPoint, spiralPoint } from '../model/geometry';
import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';

export function EyeStars({ eye }: { eye: EyeSpec }) {
  const random = seededRandom(hashSeed(`${eye.seed}:static-stars`));
  const count = eye.detail === 'full' ? Math.round(30 + 40 * eye.stars) : 14;
  const stars = Array.from({ length: count }, (_, star) => {
    // The position along the spiral stays below ringCount - 0.5: with 6 rings, from 0 up to 5.5.
    const frame = spiralPoint(eye, random() * (eye.ringCount - 0.5));
    const angle = random() * 2 * Math.PI;
    // Keeps each star between 0.3 and 0.95 of the scaled radius R0 * s away from its point on the
    // spiral.
    const offset = polarToPoint(angle, (0.3 + random() * 0.65) * eye.R0 * frame.s);
    const radius = (0.25 + random() * 0.5) * (0.5 + frame.s);
    return (
      <circle
        // biome-ignore lint/suspicious/noArrayIndexKey: the order of the stars never changes
        key={star}
        cx={(frame.x + offset.x).toFixed(2)}
        cy={(frame.y + offset.y).toFixed(2)}
        r={radius.toFixed(2)}
        opacity={(0.35 + 0.6 * Math.sqrt(frame.s)).toFixed(2)}
        fill={random() < 0.5 ? eye.palette.light : eye.palette.hi}
      />
    );
  });
  return <g>{stars}</g>;
}
