import type { Workspace } from '../../context';

/** What the server of a model has told by its answers and refusals. */
export interface Measured {
  /** What it counts where we count one token. */
  scale: number;
  /** How much it takes, where it has refused more. */
  window?: number;
  /** It does not take back what its model has thought. */
  refusesThoughts?: true;
}

/** By the engine's database, so that two engines in one process learn apart. */
const known = new WeakMap<Workspace['db'], Map<string, Measured>>();

export function measuredOf({ db, accountId }: Workspace, model: string): Measured {
  const models = known.get(db) ?? new Map<string, Measured>();
  known.set(db, models);
  const name = `${accountId}/${model}`;
  const measured = models.get(name) ?? { scale: 1 };
  models.set(name, measured);
  return measured;
}

/** Learns from what a server has counted. Some count nonsense, or only what they had not seen. */
export function learnScale(measured: Measured, counted: number, reported: number): void {
  const scale = reported / counted;
  if (scale > 0.5 && scale < 4) measured.scale = scale;
}

/** What a server says of a conversation that is too long: how much it takes, and how much it was sent.
 * Some count what else it consists of as well, always less than the whole. */
export function readLimits(reason: string): { most?: number; sent?: number } {
  const numbers = [...reason.matchAll(/(?<![\w-])\d[\d,_]*(?![\w-])/g)]
    .map(([text]) => Number(text.replace(/[,_]/g, '')))
    .filter((number) => number >= 1000 && number < 20_000_000);
  const [sent, most] = [...new Set(numbers)].sort((one, other) => other - one);
  return most ? { most, sent } : { most: sent };
}
