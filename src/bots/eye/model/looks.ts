/*
 * Searches the variants of each seed for an eye that stands apart from the eyes before it in a
 * list. Families are spread over the list first, and the search then changes only the shape,
 * judged by seven coarse traits of the small eye. Since earlier picks limit later ones, the order
 * of the seeds is part of the input. The outcome of a whole list is remembered under its exact
 * arguments.
 */
import type { EyeFamilyId } from './families';
import { generateEye } from './generateEye';
import { neighboursOf, spreadEyeFamilies } from './spreadFamilies';
import type { EyeSpec } from './types';

/** What people notice when they compare two eyes. */
export interface EyeTraits {
  rings: 'few' | 'mid' | 'many';
  weight: 'hairline' | 'bold';
  aperture: 'round' | 'squircle';
  spin: 'cw' | 'ccw';
  lights: 1 | 2;
  form: 'arcs' | 'rings';
  /** Where the tunnel points. */
  vp: 'left' | 'right' | 'up' | 'down';
}

function vanishSide({ x, y }: EyeSpec['vanish']): EyeTraits['vp'] {
  // A tie counts as horizontal. For x -10 and y 8 the side is left; for x 3 and y -9 it is up,
  // because y grows downwards.
  if (Math.abs(x) >= Math.abs(y)) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'up' : 'down';
}

function ringAmount(count: number): EyeTraits['rings'] {
  if (count <= 4) return 'few';
  return count === 5 ? 'mid' : 'many';
}

export const eyeTraits = (eye: EyeSpec): EyeTraits => ({
  rings: ringAmount(eye.smallRings),
  weight: eye.style,
  aperture: eye.aperture === 2 ? 'round' : 'squircle',
  spin: eye.direction > 0 ? 'cw' : 'ccw',
  lights: eye.pupils,
  form: eye.arcs ? 'arcs' : 'rings',
  vp: vanishSide(eye.vanish),
});

/** In how many traits two eyes differ. */
export const traitDistance = (one: EyeTraits, other: EyeTraits) =>
  (Object.keys(one) as (keyof EyeTraits)[]).filter((key) => one[key] !== other[key]).length;

export interface EyeLook {
  family: EyeFamilyId;
  variant: number;
  traits: EyeTraits;
}

const variantCount = 24;

function pickLooks(seeds: string[], back: number, minDistance: number): EyeLook[] {
  const families = spreadEyeFamilies(seeds, back);
  const picked: EyeLook[] = [];
  for (const [place, seed] of seeds.entries()) {
    const family = families[place] as EyeFamilyId;
    const neighbours = neighboursOf(picked, place, back);
    let best: EyeLook | undefined;
    let bestScore = -1;
    for (let variant = 0; variant < variantCount; variant += 1) {
      const traits = eyeTraits(generateEye(seed, { detail: 'small', family, variant }));
      // Checks the whole list so far, not just the neighbours, so a seed that occurs twice does
      // not keep variant 0 both times while a fresh shape can be found.
      const isRepeated = picked.some((look) => traitDistance(traits, look.traits) === 0);
      const distances = neighbours.map((look) => traitDistance(traits, look.traits));
      // The 99 stands in when there are no neighbours and lies above the largest distance of 7.
      // The first seed thus scores 99 and normally keeps variant 0.
      const score = isRepeated ? 0 : Math.min(99, ...distances);
      // Only a strictly better score replaces the best, so ties keep the lowest variant. If none
      // of the 24 reaches minDistance, the best one found is used, even if it is a repeat.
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

const remembered = new Map<string, readonly EyeLook[]>();

/**
 * Gives each bot of a list an eye that is told apart from those beside it. Many screens ask for the
 * same list at every change of a bot, so the latest answers are kept.
 */
export function pickDistinctEyeLooks(
  seeds: string[],
  back = 3,
  minDistance = 2,
): readonly EyeLook[] {
  // JSON keeps the borders between seeds, so the lists ['a,b'] and ['a', 'b'] get different keys.
  const key = JSON.stringify([seeds, back, minDistance]);
  const known = remembered.get(key);
  if (known) return known;
  const looks = pickLooks(seeds, back, minDistance);
  if (remembered.size >= 8) remembered.clear();
  remembered.set(key, looks);
  // Later callers receive this same array, so it must not be changed.
  return looks;
}
