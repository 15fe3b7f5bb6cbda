/*
 * Picks an eye variant for each seed of a list by comparing a few coarse traits. The colour
 * families are settled for the whole list first; then each seed tries its variants in order, and
 * the traits of each small eye are measured against the eyes already picked. A choice depends on
 * the seeds before it, so a change early in the list can alter later eyes. Finished lists stay in
 * a cache shared by all callers.
 */
import type { EyeFamilyId } from './eyeFamilies';
import { generateEye } from './generateEye';
import { getNeighbours, spreadEyeFamilies } from './spreadEyeFamilies';
import type { EyeSpec } from './types';

/** The visible differences between eyes. */
export interface EyeTraits {
  rings: 'few' | 'mid' | 'many';
  weight: 'hairline' | 'bold';
  aperture: 'round' | 'squircle';
  spin: 'cw' | 'ccw';
  lights: 1 | 2;
  form: 'arcs' | 'rings';
  /** The direction of the tunnel's vanishing point. */
  vp: 'left' | 'right' | 'up' | 'down';
}

function vanishSide({ x, y }: EyeSpec['vanish']): EyeTraits['vp'] {
  if (Math.abs(x) >= Math.abs(y)) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'up' : 'down';
}

function classifyRingCount(count: number): EyeTraits['rings'] {
  // Small eyes have 3 to 7 rings, so 3 and 4 are few, 5 is mid, and 6 and 7 are many.
  if (count <= 4) return 'few';
  return count === 5 ? 'mid' : 'many';
}

export const eyeTraits = (eye: EyeSpec): EyeTraits => ({
  rings: classifyRingCount(eye.smallRings),
  weight: eye.style,
  aperture: eye.aperture === 2 ? 'round' : 'squircle',
  spin: eye.direction > 0 ? 'cw' : 'ccw',
  lights: eye.pupils,
  form: eye.arcs ? 'arcs' : 'rings',
  vp: vanishSide(eye.vanish),
});

/**
 * The result runs from 0 to 7, one for each differing trait. The colour family does not count, so
 * a gold and a rose eye of the same shape have distance 0.
 */
export const traitDistance = (one: EyeTraits, other: EyeTraits) =>
  (Object.keys(one) as (keyof EyeTraits)[]).filter((key) => one[key] !== other[key]).length;

export interface EyeLook {
  family: EyeFamilyId;
  variant: number;
  traits: EyeTraits;
}

const variantCount = 24;

function pickLooks(seeds: string[], neighbourOffset: number, minDistance: number): EyeLook[] {
  const families = spreadEyeFamilies(seeds, neighbourOffset);
  const picked: EyeLook[] = [];
  for (const [index, seed] of seeds.entries()) {
    const family = families[index] as EyeFamilyId;
    const neighbours = getNeighbours(picked, index, neighbourOffset);
    let best: EyeLook | undefined;
    // Any score beats -1, so variant 0 is always recorded first. Each seed therefore adds one
    // look, which keeps the indexes of `picked` in step with `seeds`.
    let bestScore = -1;
    for (let variant = 0; variant < variantCount; variant += 1) {
      const traits = eyeTraits(generateEye(seed, { detail: 'small', family, variant }));
      const isRepeated = picked.some((look) => traitDistance(traits, look.traits) === 0);
      const distances = neighbours.map((look) => traitDistance(traits, look.traits));
      // A shape used anywhere in the list scores 0. Otherwise the closest neighbour decides:
      // distances 4 and 1 give 1, which misses a minimum of 2, so the next variant is tried.
      const score = isRepeated ? 0 : Math.min(99, ...distances);
      if (score > bestScore) {
        best = { family, variant, traits };
        bestScore = score;
      }
      if (score >= minDistance) break;
    }
    if (best) picked.push(best);
  }
  return picked;
}

const cache = new Map<string, readonly EyeLook[]>();

/**
 * Selects the eyes for a list of bots, so that neighbours look different. The results are cached,
 * because many components request the same list after every change of a bot.
 */
export function pickDistinctEyeLooks(
  seeds: string[],
  neighbourOffset = 3,
  minDistance = 2,
): readonly EyeLook[] {
  const key = JSON.stringify([seeds, neighbourOffset, minDistance]);
  const cached = cache.get(key);
  if (cached) return cached;
  const looks = pickLooks(seeds, neighbourOffset, minDistance);
  // The ninth different list empties the cache before it is stored, so at most 8 lists are held.
  if (cache.size >= 8) cache.clear();
  cache.set(key, looks);
  return looks;
}
