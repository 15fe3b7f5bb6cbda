/** How detailed the canvas is drawn. Tier 0 is for fast desktops, tier 4 for slow phones. */
export interface QualityTier {
  maxRatio: number;
  starShare: number;
  lines: number;
  outlineSteps: number;
  gradientStops: number;
  /** Draws only every n-th frame. */
  frameInterval: number;
}

const createTier = (
  maxRatio: number,
  starShare: number,
  lines: number,
  outlineSteps: number,
  gradientStops: number,
  frameInterval = 1,
): QualityTier => ({ maxRatio, starShare, lines, outlineSteps, gradientStops, frameInterval });

const lowestTier = createTier(0.55, 0.2, 2, 24, 12, 2);
const tiers = [
  createTier(1.75, 1, Number.POSITIVE_INFINITY, 64, 36),
  createTier(1.25, 0.7, 3, 48, 28),
  createTier(1, 0.45, 2, 40, 22),
  createTier(0.75, 0.3, 2, 32, 18),
  lowestTier,
];
const lowestTierNumber = tiers.length - 1;

export const getTier = (number: number): QualityTier => tiers[number] ?? lowestTier;

export interface DevicePower {
  hasSoftwareGpu: boolean;
  hasCoarsePointer: boolean;
  processors: number;
}

export function chooseInitialTier({
  hasSoftwareGpu,
  hasCoarsePointer,
  processors,
}: DevicePower): number {
  const hasFewProcessors = processors <= 4;
  if (hasSoftwareGpu) return hasFewProcessors ? 4 : 3;
  return hasCoarsePointer || hasFewProcessors ? 1 : 0;
}

/** The current tier and the frame times since it was selected. */
export interface FrameStats {
  tier: number;
  frames: number;
  /** The average frame time in milliseconds. */
  average: number;
}

/** Adds a frame. Slow frames switch to a lower quality, and the quality never rises again. */
export function updateFrameStats(
  { tier, frames, average }: FrameStats,
  milliseconds: number,
): FrameStats {
  const isFirst = frames === 0;
  const newAverage = isFirst ? milliseconds : 0.9 * average + 0.1 * milliseconds;
  const next = { tier, frames: frames + 1, average: milliseconds > 0 ? newAverage : average };
  if (next.frames <= 12 || next.average <= 21 || tier >= lowestTierNumber) return next;
  return {
    tier: Math.min(lowestTierNumber, tier + (next.average > 34 ? 2 : 1)),
    frames: 0,
    average: next.average,
  };
}
