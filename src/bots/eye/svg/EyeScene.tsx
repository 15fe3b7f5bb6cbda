import type { EyeSpec } from '../model/types';
import { EyeGradients, getGradientUrls } from './EyeGradients';
import { EyeRing } from './EyeRing';
import { EyeStars } from './EyeStars';

/** Draws a bot's eye: metal rings that lead like a tunnel to a glowing, dark centre. */
export function EyeScene({ eye, id }: { eye: EyeSpec; id: string }) {
  const { center, detail, voidR } = eye;
  const isSmall = detail === 'small';
  const gradients = getGradientUrls(id);
  const origin = { transformOrigin: `${center.x}px ${center.y}px` };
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
