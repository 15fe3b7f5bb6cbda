/*
 * Draws one ring of the eye as stacked strokes in an SVG inside two nested spans. The ring's
 * measurements give each stroke a radius, and drawStroke turns that into a path or a full circle.
 * The outer span has its transform origin at the eye's centre, the inner one at the ring's own
 * centre, around which it turns.
 */
import type { CSSProperties, SVGProps } from 'react';
import type { Point } from '../model/geometry';
import type { EyeRingSpec, EyeSpec } from '../model/types';
import { toPercent } from './eyeUnits';
import { eyeRingPath } from './ringPath';

interface EyeRingProps {
  eye: EyeSpec;
  ring: EyeRingSpec;
  /** The URL of the metal gradient. */
  metal: string;
}

type StrokeProps = SVGProps<SVGPathElement> & SVGProps<SVGCircleElement>;

const toTransformOrigin = ({ x, y }: Point) => `${toPercent(x)} ${toPercent(y)}`;

/** One engraved metal ring, which rotates around its centre. */
export function EyeRing({ eye, ring, metal }: EyeRingProps) {
  const { cx, cy, band, lines, lineWidth, ticks } = ring;
  // ring.r is the outer edge: with r = 50 and band = 6, a stroke of width 6 at radius 47 covers 44
  // to 50.
  const middle = ring.r - band / 2;
  const drawStroke = (key: string, radius: number, stroke: StrokeProps) => {
    const path = eyeRingPath(ring, radius, eye.aperture);
    return path ? (
      <path key={key} d={path} strokeLinecap="round" {...stroke} />
    ) : (
      <circle key={key} cx={cx} cy={cy} r={radius} {...stroke} />
    );
  };
  // Spreads the lines from the outer edge to the inner one: r = 50, band = 6 and three lines give
  // 50, 47 and 44. A single line goes in the middle, because the formula would divide by zero.
  const engravedLines = Array.from({ length: lines }, (_, line) =>
    drawStroke(`line ${line}`, lines === 1 ? middle : ring.r - (line * band) / (lines - 1), {
      stroke: metal,
      strokeWidth: line === 0 ? 1.5 * lineWidth : lineWidth,
      strokeOpacity: line === 0 ? 1 : 0.72,
    }),
  );

  const depth = { transformOrigin: toTransformOrigin(eye.center), '--lumi-blink': ring.blink };
  // A CSS duration cannot be negative, so the sign of the period becomes the direction: -12 gives
  // 12s in reverse.
  const spin: CSSProperties = {
    transformOrigin: toTransformOrigin({ x: cx, y: cy }),
    animationDuration: `${Math.abs(ring.period)}s`,
    animationDirection: ring.period < 0 ? 'reverse' : 'normal',
  };
  // Later strokes cover earlier ones. The shadow is 0.6 wider than the band, so 0.3 of it shows at
  // each edge.
  return (
    <span className="lumi-fill lumi-depth" style={depth as CSSProperties}>
      <span className="lumi-fill lumi-spin" style={spin}>
        <svg
          className="lumi-fill"
          viewBox="0 0 200 200"
          fill="none"
          opacity={ring.opacity}
          aria-hidden="true"
        >
          {drawStroke('shadow', middle, {
            stroke: '#060607',
            strokeWidth: band + 0.6,
            strokeOpacity: 0.92,
          })}
          {drawStroke('band', middle, {
            stroke: eye.palette.lo,
            strokeWidth: band,
            strokeOpacity: ticks ? 0.22 : 0.32,
          })}
          {ticks &&
            drawStroke('ticks', middle, {
              stroke: metal,
              strokeWidth: 0.9 * band,
              strokeOpacity: 0.85,
              strokeDasharray: `${ticks.dash} ${ticks.gap}`,
            })}
          {engravedLines}
        </svg>
      </span>
    </span>
  );
}
