import { hashSeed } from '../model/random';
import type { EyeSpec, EyeState } from '../model/types';

/** What the parts of the surface move by. */
interface Drive {
  /** Turning of rings, sheen and time. */
  rate: number;
  /** Rings and stars sink into the tunnel. */
  flow: number;
  /** Stars become streaks that rush outwards. */
  warp: number;
  dim: number;
  glow: number;
}

const drive = (rate: number, flow: number, warp: number, dim: number, glow: number): Drive => ({
  rate,
  flow,
  warp,
  dim,
  glow,
});

export const eyeStateMotion: Record<EyeState, Drive> = {
  idle: drive(1, 0.035, 0, 1, 0),
  working: drive(3, 0.6, 1, 1, 0.6),
  approval: drive(0, 0, 0, 0.42, -0.25),
  specialist: drive(1.15, 0.05, 0, 1, 0.15),
  done: drive(0.35, 0, 0, 1, 0.3),
};

export interface Motion extends Drive {
  time: number;
  /** How many places the rings have sunk. */
  phase: number;
  /** Angle of the metal's sheen in radians. */
  sheen: number;
  /** From 0, open, to 1, closed. */
  blink: number;
}

export const startMotion = ({ seed }: EyeSpec, state: EyeState): Motion => ({
  ...eyeStateMotion[state],
  time: 0,
  phase: 0,
  sheen: ((hashSeed(`${seed}:sheen`) % 360) * Math.PI) / 180,
  blink: 0,
});

/** Moves on by some seconds, towards what the eye's state asks for. */
export function advanceMotion(
  motion: Motion,
  eye: EyeSpec,
  state: EyeState,
  isBlinking: boolean,
  seconds: number,
): void {
  const target = eyeStateMotion[state];
  const share = Math.min(1, 2.2 * seconds);
  for (const key of Object.keys(target) as (keyof Drive)[]) {
    motion[key] += (target[key] - motion[key]) * share;
  }
  motion.blink += ((isBlinking ? 1 : 0) - motion.blink) * Math.min(1, 16 * seconds);
  const rate = Math.max(0, motion.rate);
  motion.time += seconds * Math.min(1, rate + 0.05);
  motion.phase += seconds * motion.flow;
  motion.sheen += seconds * eye.sheenSpeed * Math.min(1.6, rate) * eye.direction;
}
