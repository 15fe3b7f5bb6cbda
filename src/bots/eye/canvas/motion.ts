import { hashSeed } from '../model/random';
import type { EyeSpec, EyeState } from '../model/types';

interface MotionRates {
  /** Speed of the rotating rings, of the metal's sheen and of the pulsing halo. */
  rate: number;
  /** Speed at which rings and stars move into the tunnel. */
  flow: number;
  /** Length and speed of the star trails. */
  warp: number;
  dim: number;
  glow: number;
}

const createMotionRates = (
  rate: number,
  flow: number,
  warp: number,
  dim: number,
  glow: number,
): MotionRates => ({
  rate,
  flow,
  warp,
  dim,
  glow,
});

export const eyeStateMotion: Record<EyeState, MotionRates> = {
  idle: createMotionRates(1, 0.035, 0, 1, 0),
  working: createMotionRates(3, 0.6, 1, 1, 0.6),
  approval: createMotionRates(0, 0, 0, 0.42, -0.25),
  specialist: createMotionRates(1.15, 0.05, 0, 1, 0.15),
  done: createMotionRates(0.35, 0, 0, 1, 0.3),
};

export interface Motion extends MotionRates {
  time: number;
  /** How many positions the rings have moved into the tunnel. */
  phase: number;
  /** The angle of the metal's sheen in radians. */
  sheen: number;
  /** 0 for an open eye, 1 for a closed one. */
  blink: number;
}

export const createMotion = ({ seed }: EyeSpec, state: EyeState): Motion => ({
  ...eyeStateMotion[state],
  time: 0,
  phase: 0,
  sheen: ((hashSeed(`${seed}:sheen`) % 360) * Math.PI) / 180,
  blink: 0,
});

/** Advances the animation and moves its speeds gradually towards those of the state. */
export function advanceMotion(
  motion: Motion,
  eye: EyeSpec,
  state: EyeState,
  isBlinking: boolean,
  seconds: number,
): void {
  const target = eyeStateMotion[state];
  const fraction = Math.min(1, 2.2 * seconds);
  for (const key of Object.keys(target) as (keyof MotionRates)[]) {
    motion[key] += (target[key] - motion[key]) * fraction;
  }
  motion.blink += ((isBlinking ? 1 : 0) - motion.blink) * Math.min(1, 16 * seconds);
  const rate = Math.max(0, motion.rate);
  motion.time += seconds * Math.min(1, rate + 0.05);
  motion.phase += seconds * motion.flow;
  motion.sheen += seconds * eye.sheenSpeed * Math.min(1.6, rate) * eye.direction;
}
