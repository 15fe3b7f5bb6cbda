import type { CSSProperties, SVGProps } from 'react';
import type { EyeRingSpec, EyeSpec } from '../model/types';
import { eyeRingPath } from './ringPath';

interface EyeRingProps {
  eye: EyeSpec;
  ring: EyeRingSpec;
  /** Reference to the gradient of the eye's metal. */
  metal: string;
}

type Stroke = SVGProps<SVGPathElement> & SVGProps<SVGCircleElement>;

/** One ring of metal: an engraved band that turns about its own centre. */
export function EyeRing({ eye, ring, metal }: EyeRingProps) {
  const { cx, cy, band, lines, lineWidth, ticks } = ring;
  const middle = ring.r - band / 2;
  const draw = (key: string, radius: number, stroke: Stroke) => {
    const path = eyeRingPath(ring, radius, eye.aperture);
    return path ? (
      <path key={key} d={path} strokeLinecap="round" {...stroke} />
    ) : (
      <circle key={key} cx={cx} cy={cy} r={radius} {...stroke} />
    );
  };
  const engraved = Array.from({ length: lines }, (_, line) =>
    draw(`line ${line}`, lines === 1 ? middle : ring.r - (line * band) / (lines - 1), {
      stroke: metal,
      strokeWidth: line === 0 ? 1.5 * lineWidth : lineWidth,
      strokeOpacity: line === 0 ? 1 : 0.72,
    }),
  );

  const depth: CSSProperties = { transformOrigin: `${eye.center.x}px ${eye.center.y}px` };
  const spin: CSSProperties = {
    transformOrigin: `${cx}px ${cy}px`,
    animationDuration: `${Math.abs(ring.period)}s`,
    animationDirection: ring.period < 0 ? 'reverse' : 'normal',
  };
  return (
    <g className="lumi-depth" style={{ ...depth, '--lumi-blink': ring.blink } as CSSProperties}>
      <g className="lumi-spin" style={spin}>
        <g fill="none" opacity={ring.opacity}>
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
        </g>
      </g>
    </g>
  );
}
