/*
 * Computes how each visible ring of an eye is drawn and how it moves. getVisibleRings chooses the
 * ring numbers for a detail level, and buildRing then places each ring on the spiral and turns its
 * draws into width, gaps, ticks and speed. Ring 0 is the outermost, and scale falls from 1 as the
 * rings go deeper.
 */
import type { RingDraws } from './generateTraits';
import { lerp, outerRadius, roundTo, spiralPoint } from './geometry';
import type { EyeDetail, EyeRingSpec, EyeSpec } from './types';

type EyeWithoutRings = Omit<EyeSpec, 'rings' | 'sig'>;

export function getVisibleRings(
  detail: EyeDetail,
  ringCount: number,
  smallRings: number,
): number[] {
  if (detail === 'small') {
    // Spreads the rings evenly and keeps both ends. With 15 rings and 6 small ones the step is
    // 2.8, which gives 0, 3, 6, 8, 11 and 14.
    const step = (ringCount - 1) / (smallRings - 1);
    return Array.from({ length: smallRings }, (_, index) => Math.round(index * step));
  }
  const all = Array.from({ length: ringCount }, (_, ring) => ring);
  return detail === 'full' ? all : all.filter((ring) => ring % 2 === 0);
}

function getBandWidth(eye: EyeWithoutRings, scale: number, draw: number): number {
  const isHairline = eye.style === 'hairline';
  // The lower the detail, the smaller the exponent, so deep rings stay thicker. At scale 0.25 the
  // factor is about 0.33 here, but 0.62 for medium and 0.66 for small.
  if (eye.detail === 'full') return eye.band0 * lerp(0.75, 1.25, draw) * scale ** 0.8;
  if (eye.detail === 'medium') return (isHairline ? 3 : 7) * lerp(0.85, 1.15, draw) * scale ** 0.35;
  // Bold bands get thinner as rings are added: 10.5 for 4 rings, about 7.9 for 7.
  const width = isHairline ? 2.6 : 10.5 * Math.sqrt(4 / eye.smallRings);
  return width * lerp(0.9, 1.1, draw) * scale ** 0.3;
}

function getLineWidth({ detail, style }: EyeWithoutRings, scale: number): number {
  if (detail === 'full') return lerp(0.25, 0.65, scale);
  if (detail === 'medium') return 1.1;
  return style === 'hairline' ? 2.6 : 2.2;
}

export function buildRing(
  eye: EyeWithoutRings,
  ring: number,
  startAngle: number,
  draws: RingDraws,
): EyeRingSpec {
  const { detail, direction } = eye;
  const isSmall = detail === 'small';
  const isDeepest = ring === eye.ringCount - 1;
  const depth = ring / (eye.ringCount - 1);
  const { x, y, s } = spiralPoint(eye, ring);

  // Both levels test the same draw, so a ring with ticks at medium also has them at full.
  const isTicked =
    !isSmall && eye.style === 'bold' && draws.ticks < (detail === 'full' ? 0.4 : 0.25);
  const isClosed = isSmall ? !eye.arcs || isDeepest : draws.closed < 0.45;
  const plainLines = { full: eye.moire, medium: 2, small: 1 }[detail];
  const openSpan = isSmall ? lerp(210, 290, draws.span) : lerp(250, 330, draws.span);
  // Neighbouring rings turn in opposite directions unless their flip draws fall on different sides
  // of 0.5.
  const turn = (draws.flip < 0.5 ? 1 : -1) * (ring % 2 === 0 ? direction : -direction);

  // `start` can be negative, because % keeps the sign: 10 - 60 gives -50. The sign of `period`
  // carries the direction of the turn, and a higher eye speed shortens it.
  return {
    id: ring,
    u: ring,
    t: roundTo(depth, 3),
    r: roundTo(outerRadius * s, 2),
    cx: roundTo(x, 2),
    cy: roundTo(y, 2),
    band: roundTo(getBandWidth(eye, s, draws.band), 2),
    lines: isTicked ? 2 : plainLines,
    lineWidth: roundTo(getLineWidth(eye, s), 2),
    start: Math.round(startAngle + ring * eye.twist * direction) % 360,
    span: isClosed ? 360 : Math.round(openSpan),
    ticks: isTicked
      ? {
          dash: roundTo(lerp(0.16, 0.3, draws.flip) * (0.5 + s), 2),
          gap: roundTo(lerp(0.55, 1.1, draws.speed) * (0.5 + s), 2),
        }
      : null,
    opacity: roundTo(lerp(1, isSmall ? 0.55 : 0.36, depth ** 0.8), 2),
    period: roundTo((turn * lerp(38, 95, draws.speed) * (0.4 + 0.6 * s)) / eye.speed, 1),
    blink: roundTo(lerp(0.72, 0.96, depth), 3),
  };
}
