/*
 * Checks which tier a device starts with and how simulated frame times lower it.
 */
import { expect, it } from 'vitest';
import { chooseInitialTier, type FrameStats, updateFrameStats } from './qualityTiers';

it.each([
  [true, false, 4, 4],
  [true, false, 8, 3],
  [false, true, 8, 1],
  [false, false, 4, 1],
  [false, false, 8, 0],
])(
  'with software GPU %s, coarse pointer %s and %i processors, starts with tier %i',
  (software, coarse, processors, tier) => {
    const device = { hasSoftwareGpu: software, hasCoarsePointer: coarse, processors };
    expect(chooseInitialTier(device)).toBe(tier);
  },
);

/**
 * Simulates frames of equal length. The first frame has no previous frame, so its duration is 0.
 */
const run = (tier: number, frames: number, milliseconds: number) => {
  let stats: FrameStats = { tier, frames: 0, average: 0 };
  for (let frame = 0; frame < frames; frame += 1) {
    stats = updateFrameStats(stats, frame === 0 ? 0 : milliseconds);
  }
  return stats;
};

it('lowers the quality after several slow frames, down to the last tier', () => {
  expect(run(0, 12, 50).tier).toBe(0);
  // The 13th frame is the first that may change the tier. The average is then 50 * (1 - 0.9 **
  // 12), about 35.9, which exceeds 34 and lowers the quality by two tiers.
  expect(run(0, 13, 50)).toMatchObject({ tier: 2, frames: 0 });
  expect(run(0, 13, 50).average).toBeCloseTo(35.9, 1);
  expect(run(0, 200, 25).tier).toBeGreaterThan(0);
  // Two tiers down would be 5, so the last tier limits it.
  expect(run(3, 13, 50).tier).toBe(4);
  expect(run(4, 99, 50).tier).toBe(4);
  // The average never exceeds 17, which is below the limit of 21.
  expect(run(0, 999, 17).tier).toBe(0);
});
