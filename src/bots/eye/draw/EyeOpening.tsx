/*
 * Draws the open eye from a `FaceShape`, with iris, pupil and glints in one group so that they
 * move together over the white.
 */
import type { FaceShape } from './faceShape';

/** The white, and the pupil that looks around in it. */
export function EyeOpening({ shape, hasIris }: { shape: FaceShape; hasIris: boolean }) {
  // The radius of a glint is also its key, so two glints must not share one.
  const { opening, pupil, glints, gaze } = shape;
  return (
    <g className="lumi-open" style={{ transformOrigin: `${gaze.center.x}px ${gaze.center.y}px` }}>
      <rect className="lumi-white" {...opening} />
      <g className="lumi-pupil">
        {hasIris && <circle className="lumi-horizon" cx={pupil.x} cy={pupil.y} r={pupil.r + 4} />}
        <circle className="lumi-void" cx={pupil.x} cy={pupil.y} r={pupil.r} />
        {glints.map(({ x, y, r }) => (
          <circle key={r} className="lumi-dot" cx={x} cy={y} r={r} />
        ))}
      </g>
    </g>
  );
}
