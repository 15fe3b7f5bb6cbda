/*
 * Stacks the layers of a face in the order they are painted: the SVG scene with stars and rings,
 * the canvas, then the opening and the closed lid. The rings are reversed so that the first of
 * them ends up on top, and `id` ties them to the gradient they are stroked with. The level of
 * detail decides which layers exist at all.
 */
import type { Ref } from 'react';
import type { EyeSpec } from '../model/types';
import { EyeMetal } from './EyeMetal';
import { EyeOpening } from './EyeOpening';
import { EyeRing } from './EyeRing';
import { EyeStars } from './EyeStars';
import type { FaceShape } from './faceShape';

interface EyeFaceProps {
  eye: EyeSpec;
  shape: FaceShape;
  /** Unlike that of any other eye on the page. */
  id: string;
  /**
   * Filled only at full detail; otherwise no canvas is rendered and the ref gets no element.
   */
  surface: Ref<HTMLCanvasElement>;
}

/** A ball of engraved metal with an eye in it, and all that can move about them. */
export function EyeFace({ eye, shape, id, surface }: EyeFaceProps) {
  // The beat scales about this point and the closed lid hangs from it: a centre of (100, 102)
  // gives a curve from (60, 94) to (140, 94) that sinks to 114.
  const { x, y } = shape.gaze.center;
  return (
    <span className="lumi-fill lumi-breathe">
      <span className="lumi-fill lumi-ball">
        <span className="lumi-fill lumi-core-breathe">
          <span className="lumi-fill lumi-core" />
        </span>
        <svg className="lumi-fill lumi-scene" viewBox="0 0 200 200" aria-hidden="true">
          <defs>
            <EyeMetal id={id} eye={eye} />
          </defs>
          {eye.detail !== 'small' && <EyeStars eye={eye} />}
          {[...eye.rings].reverse().map((ring) => (
            <EyeRing key={ring.id} eye={eye} ring={ring} metal={`url(#${id})`} />
          ))}
        </svg>
        {eye.detail === 'full' && <canvas ref={surface} className="lumi-fill lumi-canvas" />}
        <svg className="lumi-fill" viewBox="0 0 200 200" aria-hidden="true">
          <rect
            className="lumi-beat"
            {...shape.opening}
            style={{ transformOrigin: `${x}px ${y}px` }}
          />
          <EyeOpening shape={shape} hasIris={eye.detail !== 'small'} />
          <path className="lumi-closed" d={`M${x - 40} ${y - 8}q40 40 80 0`} />
        </svg>
      </span>
      <span className="lumi-flash" />
      <span className="lumi-fill lumi-orbit">
        <span className="lumi-guest" />
      </span>
    </span>
  );
}
