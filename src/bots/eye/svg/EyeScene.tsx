/*
 * Composes the whole eye from layers: a first SVG with the gradients, the backdrop, the glow and
 * the stars, then one element per ring, then a last SVG with the dark centre. The layers share one
 * id, through which the rings and the centre refer to gradients set up in the first SVG. The level
 * of detail decides whether the backdrop and the stars are drawn.
 */
import { polarToPoint, spiralPoint } from '../model/geometry';
import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';
import { EyeGradients, getGradientUrls } from './EyeGradients';
import { EyeRing } from './EyeRing';

function EyeStars({ eye }: { eye: EyeSpec }) {
  // The seed fixes the sequence, so an eye keeps its stars on every render. Each star takes five
  // numbers in a fixed order; another call in between would move all later stars.
  const random = seededRandom(hashSeed(`${eye.seed}:static-stars`));
  // A stars value of 0.5 gives 50 stars at full detail.
  const count = eye.detail === 'full' ? Math.round(30 + 40 * eye.stars) : 14;
  const stars = Array.from({ length: count }, (_, star) => {
    const frame = spiralPoint(eye, random() * (eye.ringCount - 0.5));
    const angle = random() * 2 * Math.PI;
    const offset = polarToPoint(angle, (0.3 + random() * 0.65) * eye.R0 * frame.s);
    // At s = 1 the radius lies between 0.375 and 1.125. It shrinks with s, as do the offset and
    // the opacity.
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

/** Draws a bot's eye: metal rings that lead like a tunnel to a glowing, dark centre. */
export function EyeScene({ eye, id }: { eye: EyeSpec; id: string }) {
  const { center, detail, voidR } = eye;
  const isSmall = detail === 'small';
  const gradients = getGradientUrls(id);
  // Pixels work here because the origin is set on an SVG element, where they count in units of the
  // viewBox.
  const origin = { transformOrigin: `${center.x}px ${center.y}px` };
  // The order of the elements is the stacking order. The rings are copied before reverse(), which
  // would otherwise reorder eye.rings in place; the first ring ends up on top, and the dark centre
  // covers everything within 1.04 * voidR.
  return (
    <span className="lumi-fill lumi-scene">
      <svg className="lumi-fill" viewBox="0 0 200 200" aria-hidden="true">
        <EyeGradients id={id} eye={eye} />
        {detail !== 'full' && (
          <>
            <circle cx="100" cy="100" r="98" fill="#060607" />
            <circle
              cx="100"
              cy="100"
              r="97"
              fill="none"
              stroke={eye.palette.lo}
              strokeOpacity="0.7"
              strokeWidth={isSmall ? 3 : 0.8}
            />
          </>
        )}
        <g className="lumi-core-breathe">
          <circle
            className="lumi-core"
            style={origin}
            cx={center.x}
            cy={center.y}
            r={(voidR * eye.glowSize * (isSmall ? 3.4 : 3.1)).toFixed(2)}
            fill={gradients.glow}
          />
        </g>
        {!isSmall && <EyeStars eye={eye} />}
      </svg>
      {[...eye.rings].reverse().map((ring) => (
        <EyeRing key={ring.id} eye={eye} ring={ring} metal={gradients.metal} />
      ))}
      <svg className="lumi-fill" viewBox="0 0 200 200" aria-hidden="true">
        <circle cx={center.x} cy={center.y} r={(1.04 * voidR).toFixed(2)} fill={gradients.void} />
      </svg>
    </span>
  );
}
