import { hashSeed } from '../model/random';
import type { EyeSpec } from '../model/types';

/** The gradient of an eye's metal; its sheen falls on every eye from another side. */
export function EyeMetal({ id, eye }: { id: string; eye: EyeSpec }) {
  const { hi, mid, lo } = eye.palette;
  const sheen = hashSeed(`${eye.seed}:sheen`) % 360;
  return (
    <linearGradient
      id={id}
      gradientUnits="userSpaceOnUse"
      x1="0"
      y1="0"
      x2="200"
      y2="200"
      gradientTransform={`rotate(${sheen} 100 100)`}
    >
      <stop offset="0" stopColor={lo} />
      <stop offset="0.24" stopColor={mid} />
      <stop offset="0.47" stopColor={hi} />
      <stop offset="0.62" stopColor={mid} />
      <stop offset="0.86" stopColor={lo} />
      <stop offset="1" stopColor={mid} />
    </linearGradient>
  );
}
