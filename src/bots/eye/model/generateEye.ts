import { eyeFamilies, familyForSeed, isBrandSeed, isEyeFamilyId } from './eyeFamilies';
import { generateTraits } from './generateTraits';
import { outerRadius, polarToPoint, roundPoint, roundTo, spiralPoint } from './geometry';
import { hashSeed, seededRandom } from './random';
import { buildRing, getVisibleRings } from './rings';
import type { EyeDetail, EyeSpec } from './types';

export function eyeDetailForSize(size: number): EyeDetail {
  if (size >= 160) return 'full';
  return size > 64 ? 'medium' : 'small';
}

interface EyeOptions {
  detail?: EyeDetail | undefined;
  /** A family id. Any other value selects the family by the seed. */
  family?: string | undefined;
  /** 0 is the default eye of the seed. */
  variant?: number | undefined;
}

/**
 * Generates the eye of a seed. It is the same on every device and looks alike at every level of
 * detail.
 */
export function generateEye(
  seed: string,
  { detail = 'full', family, variant }: EyeOptions = {},
): EyeSpec {
  const key = variant ? `${seed}~${variant}` : seed || 'lumi';
  const familyId = isEyeFamilyId(family) ? family : familyForSeed(seed);
  const { innerRadius, hasTwoPupils, lightAngle, lightShare, startAngle, ringDraws, ...traits } =
    generateTraits(seededRandom(hashSeed(key)));

  const { ringCount } = traits;
  const reach = detail === 'small' ? 1.6 : 1;
  const vanish = roundPoint({ x: traits.vanish.x * reach, y: traits.vanish.y * reach });
  const growth = roundTo((outerRadius / innerRadius) ** (1 / (ringCount - 1)), 4);
  const end = spiralPoint({ growth, curve: traits.curve, vanish }, ringCount - 0.35);
  const voidR = roundTo(outerRadius * end.s * 0.92, 2);
  const light = roundPoint(polarToPoint(lightAngle, lightShare * voidR));
  const pupils = isBrandSeed(seed) || hasTwoPupils ? 2 : 1;

  const eye: Omit<EyeSpec, 'rings' | 'sig'> = {
    ...traits,
    seed,
    palette: eyeFamilies[familyId],
    detail,
    growth,
    vanish,
    direction: traits.curve < 0 ? -1 : 1,
    voidR,
    center: roundPoint(end),
    pupils,
    light,
    R0: outerRadius,
  };
  const rings = getVisibleRings(detail, ringCount, traits.smallRings).flatMap((ring) => {
    const draws = ringDraws[ring];
    return draws ? buildRing(eye, ring, startAngle, draws) : [];
  });
  // The signature is a hash of these values, so their order must not change.
  const look = [
    familyId,
    ringCount,
    traits.vanish,
    traits.curve,
    traits.twist,
    traits.style,
    traits.band0,
    traits.aperture,
    traits.moire,
    traits.stars,
    traits.speed,
    traits.glow,
    traits.glowSize,
    traits.blink,
    innerRadius,
    pupils,
    light,
    traits.smallRings,
    traits.arcs,
  ];
  const sig = hashSeed(JSON.stringify(look)).toString(16).padStart(8, '0');
  return { ...eye, rings, sig };
}
