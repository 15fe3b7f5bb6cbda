/** How much an eye's surface shows, from a fast desktop (0) to a slow phone (4). */
export interface Tier {
  maxRatio: number;
  starShare: number;
  lines: number;
  outlineSteps: number;
  gradientStops: number;
  /** Draws every n-th frame. */
  every: number;
}

const tier = (
  maxRatio: number,
  starShare: number,
  lines: number,
  outlineSteps: number,
  gradientStops: number,
  every = 1,
): Tier => ({ maxRatio, starShare, lines, outlineSteps, gradientStops, every });

const slowest = tier(0.55, 0.2, 2, 24, 12, 2);
const tiers = [
  tier(1.75, 1, Number.POSITIVE_INFINITY, 64, 36),
  tier(1.25, 0.7, 3, 48, 28),
  tier(1, 0.45, 2, 40, 22),
  tier(0.75, 0.3, 2, 32, 18),
  slowest,
];
const last = tiers.length - 1;

export const tierAt = (number: number): Tier => tiers[number] ?? slowest;

export interface DevicePower {
  hasSoftwareGpu: boolean;
  hasCoarsePointer: boolean;
  processors: number;
}

export function firstTier({ hasSoftwareGpu, hasCoarsePointer, processors }: DevicePower): number {
  const hasFewProcessors = processors <= 4;
  if (hasSoftwareGpu) return hasFewProcessors ? 4 : 3;
  return hasCoarsePointer || hasFewProcessors ? 1 : 0;
}

/** The tier in use, and how well it did since it was chosen. */
export interface Pace {
  tier: number;
  frames: number;
  /** Milliseconds a frame takes. */
  average: number;
}

/** Counts a frame; when frames take too long, the next tier begins. It never goes back. */
export function countFrame({ tier, frames, average }: Pace, milliseconds: number): Pace {
  const isFirst = frames === 0;
  const mean = isFirst ? milliseconds : 0.9 * average + 0.1 * milliseconds;
  const next = { tier, frames: frames + 1, average: milliseconds > 0 ? mean : average };
  if (next.frames <= 12 || next.average <= 21 || tier >= last) return next;
  return {
    tier: Math.min(last, tier + (next.average > 34 ? 2 : 1)),
    frames: 0,
    average: next.average,
  };
}
