/*
 * Draws one ring as a stack of strokes along the same curve: shadow, tinted band, optional ticks,
 * then the engraved lines on top. Two nested spans keep its movements apart, the outer with its
 * origin at the eye's centre and the inner at the ring's own, so neither transform overwrites the
 * other.
 */
import type { CSSProperties, SVGProps } from 'react';
import type { Point } from '../model/geometry';
import type { EyeRingSpec, EyeSpec } from '../model/types';
import { eyeRingPath } from './ringPath';
import { percent } from './units';

interface EyeRingProps {
  eye: EyeSpec;
  ring: EyeRingSpec;
  /** Reference to the gradient of the eye's metal. */
  metal: string;
}

/**
 * Fits both elements, as the same stroke may land on a path or a circle.
 */
type Stroke = SVGProps<SVGPathElement> & SVGProps<SVGCircleElement>;

const originAt = ({ x, y }: Point) => `${percent(x)} ${percent(y)}`;

/** One ring of metal: an engraved band that turns about its own centre. */
export function EyeRing({ eye, ring, metal }: EyeRingProps) {
  const { cx, cy, band, lines, lineWidth, ticks } = ring;
  // `ring.r` is the outer edge, and a stroke spreads to both sides of its curve: with a radius of
  // 90 and a band of 10, a stroke at 85 covers 80 to 90.
  const middle = ring.r - band / 2;
  // Falls back to a full circle when `eyeRingPath` gives no path for this radius.
  const draw = (key: string, radius: number, stroke: Stroke) => {
    const path = eyeRingPath(ring, radius, eye.aperture);
    return path ? (
      <path key={key} d={path} strokeLinecap="round" {...stroke} />
    ) : (
      <circle key={key} cx={cx} cy={cy} r={radius} {...stroke} />
    );
  };
  // Spaces the lines from the outer edge to the inner one: three lines on that band lie at 90, 85
  // and 80. A single line goes to the middle, since the spacing would divide by zero.
  const engraved = Array.from({ length: lines }, (_, line) =>
    draw(`line ${line}`, lines === 1 ? middle : ring.r - (line * band) / (lines - 1), {
      stroke: metal,
      strokeWidth: line === 0 ? 1.5 * lineWidth : lineWidth,
      strokeOpacity: line === 0 ? 1 : 0.72,
    }),
  );

  const depth = { transformOrigin: originAt(eye.center), '--lumi-blink': ring.blink };
  // The sign of the period is the direction, because CSS takes no negative duration: -40 becomes
  // 40s in reverse.
  const spin: CSSProperties = {
    transformOrigin: originAt({ x: cx, y: cy }),
    animationDuration: `${Math.abs(ring.period)}s`,
    animationDirection: ring.period < 0 ? 'reverse' : 'normal',
  };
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
          {draw('shadow', middle, {
            stroke: '#060607',
            strokeWidth: band + 0.6,
            strokeOpacity: 0.92,
          })}
          {draw('band', middle, {
            stroke: eye.palette.lo,
            strokeWidth: band,
            strokeOpacity: ticks ? 0.22 : 0.32,
          })}
          {ticks &&
            draw('ticks', middle, {
              stroke: metal,
              strokeWidth: 0.9 * band,
              strokeOpacity: 0.85,
              strokeDasharray: `${ticks.dash} ${ticks.gap}`,
            })}
          {engraved}
        </svg>
      </span>
    </span>
  );
}
