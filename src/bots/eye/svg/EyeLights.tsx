/*
 * Layers the lights of an eye over its tunnel: the rim, a flash, an orbiting guest light and the
 * pupils. The rim is an SVG in the eye's 200 units, while the other lights are spans with CSS
 * gradients, placed by `getLightBox` and `toPercent`. All elements are rendered in every state;
 * the class names are the hooks by which styles can tell the states apart.
 */
import { hashSeed } from '../model/random';
import type { EyeDetail, EyeSpec } from '../model/types';
import { getLightBox, toPercent } from './eyeUnits';

/**
 * Strokes are in units of a 200-unit drawing, so small eyes need thicker ones: at 48 pixels, a
 * width of 3 is about 0.7 pixels.
 */
const strokeWidths: Record<EyeDetail, number> = { small: 3, medium: 1.8, full: 0.9 };

/**
 * The edge of the dark centre, the pulsing ring for the state "approval", and the line of the
 * closed eye.
 */
function VoidRim({ eye }: { eye: EyeSpec }) {
  const { center, voidR, palette } = eye;
  const width = strokeWidths[eye.detail];
  // Used for the dashes of the rim: a dash of 0.8 of the circumference and a gap as long as all of
  // it leave one arc of 288 degrees. The hash of the seed turns its opening to a fixed place for
  // each eye.
  const circumference = 2 * Math.PI * voidR;
  const circleProps = { cx: center.x, cy: center.y };
  return (
    <svg className="lumi-fill" viewBox="0 0 200 200" fill="none" aria-hidden="true">
      <circle
        className="lumi-horizon"
        {...circleProps}
        r={voidR}
        stroke={palette.light}
        strokeWidth={width}
        strokeLinecap="round"
        strokeDasharray={`${(0.8 * circumference).toFixed(2)} ${circumference.toFixed(2)}`}
        transform={`rotate(${hashSeed(`${eye.seed}:horizon`) % 360} ${center.x} ${center.y})`}
      />
      <circle
        className="lumi-beat"
        style={{ transformOrigin: `${center.x}px ${center.y}px` }}
        {...circleProps}
        r={(1.18 * voidR).toFixed(2)}
        stroke={palette.hi}
        strokeWidth={1.8 * width}
      />
      <circle
        className="lumi-closed"
        {...circleProps}
        r={voidR}
        stroke={palette.light}
        strokeWidth={1.7 * width}
      />
    </svg>
  );
}

/** Returns the diameter and distance of the pupils as fractions of the centre's radius. */
function getPupilSizes({ detail, pupils }: EyeSpec) {
  const isPair = pupils === 2;
  // `gap` runs from centre to centre, so a small pair with 0.42 for both values just touches. A
  // single pupil does not use the gap.
  if (detail === 'small') return { dot: isPair ? 0.42 : 0.58, gap: 0.42 };
  return detail === 'medium' ? { dot: 0.3, gap: 0.36 } : { dot: isPair ? 0.16 : 0.24, gap: 0.5 };
}

function Pupils({ eye }: { eye: EyeSpec }) {
  const { center, light, voidR, palette } = eye;
  const { dot, gap } = getPupilSizes(eye);
  // The suffix 55 is a hexadecimal alpha of one third, so `palette.light` has to be a colour with
  // six hex digits.
  const background = `radial-gradient(closest-side, #fff 0%, ${palette.light} 34%, ${palette.light}55 54%, transparent 72%)`;
  return (
    <span className="lumi-fill lumi-pupil">
      {(eye.pupils === 2 ? [-0.5, 0.5] : [0]).map((side) => {
        // `light` shifts all pupils together, and `side` spreads a pair evenly: with a `voidR` of
        // 20 and a gap of 0.5, they lie 5 units to the left and right.
        const position = { x: center.x + light.x + side * gap * voidR, y: center.y + light.y };
        return (
          <span
            key={side}
            className="lumi-dot"
            style={{ ...getLightBox(position, dot * voidR), background }}
          />
        );
      })}
    </span>
  );
}

/** The lights in front of the tunnel, which show the bot's state. */
export function EyeLights({ eye }: { eye: EyeSpec }) {
  const { center, voidR, palette } = eye;
  return (
    <>
      <VoidRim eye={eye} />
      <span
        className="lumi-flash"
        style={{
          ...getLightBox(center, 2.8 * voidR),
          background: `radial-gradient(closest-side, ${palette.light} 0%, ${palette.glow}88 32%, transparent 68%)`,
        }}
      />
      <span
        className="lumi-fill lumi-orbit"
        style={{ transformOrigin: `${toPercent(center.x)} ${toPercent(center.y)}` }}
      >
        <span
          className="lumi-guest"
          style={{
            ...getLightBox(center, eye.detail === 'small' ? 9 : 5.5),
            background: `radial-gradient(closest-side, #fff 0%, ${palette.guest} 35%, transparent 72%)`,
          }}
        />
      </span>
      <Pupils eye={eye} />
    </>
  );
}
