import { type EyeFamilyId, eyeFamilyOrder, familyAt, familyForSeed } from './families';
import { hashSeed } from './random';

/** What stands just before a place in a list, and `back` places before it. */
export const neighboursOf = <T>(list: T[], place: number, back: number): T[] =>
  [place - 1, place - back].flatMap((at) => list[at] ?? []);

/** Gives each seed a family that its neighbours in the list do not have. */
export function spreadEyeFamilies(seeds: string[], back = 3): EyeFamilyId[] {
  const chosen: EyeFamilyId[] = [];
  for (const [place, seed] of seeds.entries()) {
    const taken = neighboursOf(chosen, place, back);
    const own = familyForSeed(seed);
    const step = 1 + (hashSeed(`${seed}:hue-step`) % 7);
    const others = Array.from({ length: 15 }, (_, turn) =>
      familyAt(eyeFamilyOrder.indexOf(own) + (turn + 1) * step),
    );
    // Gold stays the colour of the product and of seeds that are gold by themselves.
    const free = others.find((family) => family !== 'gold' && !taken.includes(family));
    chosen.push(taken.includes(own) ? (free ?? own) : own);
  }
  return chosen;
}
