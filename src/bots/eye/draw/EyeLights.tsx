/*
 * Lays the signs of a bot's state over the tunnel: SVG circles for the rim, and HTML spans with
 * radial gradients for the flash, the guest and the pupils. They are all placed from the centre of
 * the void, not of the drawing. `lightAt` turns drawing units into percentages, which keeps the
 * spans in line with the 200-unit SVG at any size.
 */
import { hashSeed } from '../model/random';
import type { EyeDetail, EyeSpec } from '../model/types';
import { lightAt, percent } from './units';

/**
 * In units of the viewBox, which shrink with the eye, so less detail gets thicker strokes.
 */
const strokeWidths: Record<EyeDetail, number> = { small: 3, medium: 1.8, full: 0.9 };

/** The rim of the void: its lit edge, the ring that calls for an answer and the closed eye. */
function VoidRim({ eye }: { eye: EyeSpec }) {
  const { center, voidR, palette } = eye;
  const width = strokeWidths[eye.detail];
  // The circumference, for the dashes: a gap of a full turn lets just one arc show. A radius of 10
  // gives a dash of 50.27 and a gap of 62.83.
  const turn = 2 * Math.PI * voidR;
  const at = { cx: center.x, cy: center.y };
  return (
    <svg className="lumi-fill" viewBox="0 0 200 200" fill="none" aria-hidden="true">
      <circle
        className="lumi-horizon"
        {...at}
        r={voidR}
        stroke={palette.light}
        strokeWidth={width}
        strokeLinecap="round"
        strokeDasharray={`${(0.8 * turn).toFixed(2)} ${turn.toFixed(2)}`}
        transform={`rotate(${hashSeed(`${eye.seed}:horizon`) % 360} ${center.x} ${center.y})`}
      />
      <circle
        className="lumi-beat"
        style={{ transformOrigin: `${center.x}px ${center.y}px` }}
        {...at}
        r={(1.18 * voidR).toFixed(2)}
        stroke={palette.hi}
        strokeWidth={1.8 * width}
      />
      <circle
        className="lumi-closed"
        {...at}
        r={voidR}
        stroke={palette.light}
        strokeWidth={1.7 * width}
      />
    </svg>
  );
}

/** Diameter and distance of the lights in the void, as shares of its radius. */
function pupilSizes({ detail, pupils }: EyeSpec) {
  // A pair gets smaller dots where one large dot would fill the gap. At small detail, dot and gap
  // are both 0.42, so the two lights just touch.
  const isPair = pupils === 2;
  if (detail === 'small') return { dot: isPair ? 0.42 : 0.58, gap: 0.42 };
  return detail === 'medium' ? { dot: 0.3, gap: 0.36 } : { dot: isPair ? 0.16 : 0.24, gap: 0.5 };
}

function Pupils({ eye }: { eye: EyeSpec }) {
  const { center, light, voidR, palette } = eye;
  const { dot, gap } = pupilSizes(eye);
  // The appended 55 is an alpha of a third, so `palette.light` has to be a six-digit hex colour;
  // `palette.glow` has to be one too for the flash.
  const background = `radial-gradient(closest-side, #fff 0%, ${palette.light} 34%, ${palette.light}55 54%, transparent 72%)`;
  return (
    <span className="lumi-fill lumi-pupil">
      {(eye.pupils === 2 ? [-0.5, 0.5] : [0]).map((side) => {
        // The sides are half a gap each: with a gap of 0.5 and a radius of 20, the pair sits 5
        // units left and right of the light.
        const place = { x: center.x + light.x + side * gap * voidR, y: center.y + light.y };
        return (
          <span
            key={side}
            className="lumi-dot"
            style={{ ...lightAt(place, dot * voidR), background }}
          />
        );
      })}
    </span>
  );
}

/** All that shines before the tunnel, and tells what the eye's bot does. */
export function EyeLights({ eye }: { eye: EyeSpec }) {
  const { center, voidR, palette } = eye;
  return (
    <>
      <VoidRim eye={eye} />
      <span
        className="lumi-flash"
        style={{
          ...lightAt(center, 2.8 * voidR),
          background: `radial-gradient(closest-side, ${palette.light} 0%, ${palette.glow}88 32%, transparent 68%)`,
        }}
      />
      <span
        className="lumi-fill lumi-orbit"
        style={{ transformOrigin: `${percent(center.x)} ${percent(center.y)}` }}
      >
        <span
          className="lumi-guest"
          style={{
            ...lightAt(center, eye.detail === 'small' ? 9 : 5.5),
            background: `radial-gradient(closest-side, #fff 0%, ${palette.guest} 35%, transparent 72%)`,
          }}
        />
      </span>
      <Pupils eye={eye} />
    </>
  );
}
