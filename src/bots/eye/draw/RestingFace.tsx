import type { EyeSpec } from '../model/types';
import { EyeOpening } from './EyeOpening';
import type { FaceShape } from './faceShape';
import { eyeRingPath } from './ringPath';

const circlePath = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;

/** A small face with nothing in it that could move but the eye: lists show dozens of them. */
export function RestingFace({ eye, shape }: { eye: EyeSpec; shape: FaceShape }) {
  const engraving = eye.rings.map((ring) => {
    const radius = ring.r - ring.band / 2;
    return eyeRingPath(ring, radius, eye.aperture) ?? circlePath(ring.cx, ring.cy, radius);
  });
  return (
    <svg className="lumi-fill lumi-ball" viewBox="0 0 200 200" aria-hidden="true">
      <path
        className="lumi-engraving"
        d={engraving.join('')}
        strokeWidth={eye.style === 'bold' ? 7 : 3}
      />
      <EyeOpening shape={shape} hasIris={false} />
    </svg>
  );
}
