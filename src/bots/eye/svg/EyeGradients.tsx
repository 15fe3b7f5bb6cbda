/*
 * Supplies the metal, glow and dark centre of an eye as SVG gradients, with the references that
 * shapes use to paint with them. `getGradientUrls` and `EyeGradients` build the same names from an
 * id, so both need the same id, and it must be unique on the page: a reference looks up the whole
 * document.
 */
import { hashSeed } from '../model/random';
import type { EyeSpec } from '../model/types';

export interface GradientUrls {
  metal: string;
  glow: string;
  void: string;
}

/** References to the gradients of the eye with this id. */
export const getGradientUrls = (id: string): GradientUrls => ({
  metal: `url(#${id}metal)`,
  glow: `url(#${id}glow)`,
  void: `url(#${id}void)`,
});

/** Defines the SVG gradients of an eye. The direction of the metal's sheen depends on the seed. */
export function EyeGradients({ id, eye }: { id: string; eye: EyeSpec }) {
  const { hi, mid, lo, glow } = eye.palette;
  // The canvas motion hashes the same text for its first sheen angle, so both renderers start from
  // the same number of degrees.
  const sheen = hashSeed(`${eye.seed}:sheen`) % 360;
  return (
    <defs>
      <linearGradient
        id={`${id}metal`}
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
      <radialGradient id={`${id}glow`}>
        <stop offset="0" stopColor={glow} stopOpacity="0.95" />
        <stop offset="0.3" stopColor={glow} stopOpacity="0.5" />
        <stop offset="0.62" stopColor={glow} stopOpacity="0.14" />
        <stop offset="1" stopColor={glow} stopOpacity="0" />
      </radialGradient>
      <radialGradient id={`${id}void`}>
        <stop offset="0" stopColor="#000" />
        <stop offset="0.78" stopColor="#010102" />
        <stop offset="1" stopColor="#000" stopOpacity="0" />
      </radialGradient>
    </defs>
  );
}
