import { type EyeFamilyId, eyeFamilyOrder, familyAt, familyForSeed } from './eyeFamilies';
import { hashSeed } from './random';

/**
 * Returns the previous item and the item `offset` places earlier. In a grid with `offset`
 * columns, the second one is above the item at `index`.
 */
export const getNeighbours = <T>(list: T[], index: number, offset: number): T[] =>
  [index - 1, index - offset].flatMap((position) => list[position] ?? []);

/** Selects a colour family for each seed, so that neighbours have different colours. */
export function spreadEyeFamilies(seeds: string[], neighbourOffset = 3): EyeFamilyId[] {
  const chosen: EyeFamilyId[] = [];
  for (const [index, seed] of seeds.entries()) {
    const usedFamilies = getNeighbours(chosen, index, neighbourOffset);
    const ownFamily = familyForSeed(seed);
    const step = 1 + (hashSeed(`${seed}:hue-step`) % 7);
    const candidates = Array.from({ length: 15 }, (_, turn) =>
      familyAt(eyeFamilyOrder.indexOf(ownFamily) + (turn + 1) * step),
    );
    // Gold is reserved for the product and for seeds whose own family is gold.
    const unusedFamily = candidates.find(
      (family) => family !== 'gold' && !usedFamilies.includes(family),
    );
    chosen.push(usedFamilies.includes(ownFamily) ? (unusedFamily ?? ownFamily) : ownFamily);
  }
  return chosen;
}
