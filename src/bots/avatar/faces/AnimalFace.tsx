/*
 * Draws an animal face as SVG layers in the 100 by 100 space of DrawnFace. The face id selects a
 * row of `faceFeatures`, which decides the ears, mask, snout and extra, while palette and state
 * decide colours and expression. Ears, Eyes and Snout work from that same row, so their fixed
 * coordinates have to fit both head shapes here. Both heads are centred on 50 58, the point around
 * which the face is tilted.
 */
import { Ears } from './Ears';
import { Eyes } from './Eyes';
import { type FaceFeatures, faceFeatures } from './faceFeatures';
import { cheek, darken, type FacePalette, ink } from './palette';
import { Snout } from './Snout';
import type { FaceProps } from './types';

/**
 * Twelve circle centres, 30 degrees apart, on an ellipse one unit larger than the flat head (36 by
 * 34 against 35 by 33). About half of each lock therefore shows around that head, which is painted
 * later.
 */
const maneLocks = Array.from({ length: 12 }, (_, lock) => {
  const angle = (lock * Math.PI) / 6;
  // Keeps two decimals, so lock 1 at 30 degrees becomes x 81.18 and y 75.
  const at = (center: number, reach: number) => Math.round((center + reach) * 100) / 100;
  return { x: at(50, 36 * Math.cos(angle)), y: at(58, 34 * Math.sin(angle)) };
});

function Mane({ palette }: { palette: FacePalette }) {
  return (
    <g fill={darken(palette.base, 0.35)} stroke={palette.line} strokeWidth="2">
      {maneLocks.map(({ x, y }) => (
        <circle key={`${x} ${y}`} cx={x} cy={y} r="11" />
      ))}
    </g>
  );
}

/**
 * A mask has to come after the head and before the cheeks, eyes and snout, or it would be hidden
 * or cover them.
 */
function Mask({ mask, palette }: { mask: FaceFeatures['mask']; palette: FacePalette }) {
  switch (mask) {
    case 'panda':
      return (
        <g fill={ink}>
          <ellipse cx="37" cy="55" rx="10" ry="12" transform="rotate(25 37 55)" />
          <ellipse cx="63" cy="55" rx="10" ry="12" transform="rotate(-25 63 55)" />
        </g>
      );
    case 'fox':
      return (
        <path
          d="M17 64Q35 60 50 66Q65 60 83 64C79 80 66 89.6 50 89.6S21 80 17 64Z"
          fill="#fff"
          opacity="0.92"
        />
      );
    case 'penguin':
      return (
        <path
          d="M50 47C45 40 29 40 25 54C21 72 33 89 50 89S79 72 75 54C71 40 55 40 50 47Z"
          fill="#fff"
        />
      );
    case 'owl':
      return (
        <g fill={palette.light}>
          <circle cx="38" cy="54" r="12.5" />
          <circle cx="62" cy="54" r="12.5" />
        </g>
      );
    // Faces without a mask end here, with `mask` undefined.
    default:
      return null;
  }
}

const whiskers = 'M30 66L16 63M30 70L16 72M70 66L84 63M70 70L84 72';

interface AnimalFaceProps extends FaceProps {
  /** The gradient of the toy style. Flat faces have none. */
  toyPaint?: string | undefined;
}

/** The order of the elements is from back to front. */
export function AnimalFace({ face, palette, state, toyPaint }: AnimalFaceProps) {
  const features = faceFeatures[face];
  // The ears get the same fill as the head, so in the toy style both use the gradient.
  const fill = toyPaint ?? palette.base;
  const outline = { stroke: palette.line, strokeWidth: 2.4 };
  // Side ears and the whites of the bumps come after the head because they lie on top of it. Ears
  // draws nothing for `side`, and only the outer circles for `bumps`.
  return (
    <g transform={`rotate(${features.tilt} 50 58)`}>
      {features.extra === 'mane' && <Mane palette={palette} />}
      <Ears features={features} palette={palette} fill={fill} />
      {toyPaint ? (
        <>
          <rect x="15" y="24" width="70" height="68" rx="24" fill={fill} {...outline} />
          <ellipse
            cx="36"
            cy="36"
            rx="14"
            ry="6"
            transform="rotate(-18 36 36)"
            fill="#fff"
            opacity="0.35"
          />
        </>
      ) : (
        <ellipse cx="50" cy="58" rx="35" ry="33" fill={fill} {...outline} />
      )}
      <Mask mask={features.mask} palette={palette} />
      {features.ears === 'side' && (
        <g fill={palette.dark} stroke={palette.line} strokeWidth="2.2">
          <ellipse cx="18" cy="52" rx="10" ry="19" transform="rotate(14 18 52)" />
          <ellipse cx="82" cy="52" rx="10" ry="19" transform="rotate(-14 82 52)" />
        </g>
      )}
      {features.ears === 'bumps' && (
        <g fill="#fff">
          <circle cx="33" cy="32" r="10" />
          <circle cx="67" cy="32" r="10" />
        </g>
      )}
      <g fill={cheek} opacity="0.55">
        <ellipse cx="27" cy="68" rx="6" ry="4" />
        <ellipse cx="73" cy="68" rx="6" ry="4" />
      </g>
      <Eyes features={features} state={state} />
      <Snout kind={features.snout} face={face} palette={palette} state={state} />
      {features.extra === 'whiskers' && (
        <path
          d={whiskers}
          fill="none"
          stroke={ink}
          strokeWidth="1.6"
          strokeLinecap="round"
          opacity="0.55"
        />
      )}
    </g>
  );
}
