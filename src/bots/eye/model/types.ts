import type { EyeFamily } from './eyeFamilies';
import type { Point } from './geometry';

export type EyeDetail = 'full' | 'medium' | 'small';
export type EyeState = 'idle' | 'working' | 'approval' | 'specialist' | 'done';

/** A ring. Lengths are in drawing units, angles in degrees. */
export interface EyeRingSpec {
  /** The index of the ring in the tunnel. The outermost ring is 0. */
  id: number;
  u: number;
  /** The depth, from 0 for the outermost ring to 1 for the deepest. */
  t: number;
  r: number;
  cx: number;
  cy: number;
  band: number;
  lines: number;
  lineWidth: number;
  start: number;
  /** 360 for a closed ring. */
  span: number;
  ticks: { dash: number; gap: number } | null;
  opacity: number;
  /** Seconds per rotation. Negative values rotate counterclockwise. */
  period: number;
  /** The ring's scale while the eye blinks. */
  blink: number;
}

export interface EyeSpec {
  seed: string;
  palette: EyeFamily;
  detail: EyeDetail;
  ringCount: number;
  /** The ratio between the radii of adjacent rings. */
  growth: number;
  /** Rotation of the tunnel per ring, in radians. */
  curve: number;
  /** Offset between the start angles of adjacent rings, in degrees. */
  twist: number;
  vanish: Point;
  style: 'hairline' | 'bold';
  smallRings: number;
  arcs: boolean;
  band0: number;
  /** The superellipse exponent: 2 for circles, more for rounded squares. */
  aperture: number;
  moire: number;
  stars: number;
  speed: number;
  direction: 1 | -1;
  glow: number;
  glowSize: number;
  /** Rotation speed of the metal's sheen, in radians per second. */
  sheenSpeed: number;
  /** Seconds between two blinks. */
  blink: { min: number; max: number };
  /** Seconds per cycle of the breathing animation. */
  breath: number;
  voidR: number;
  center: Point;
  pupils: 1 | 2;
  /** The offset of the pupils from `center`. */
  light: Point;
  rings: EyeRingSpec[];
  R0: number;
  /** A hash of the look, which is the same at every level of detail. */
  sig: string;
}
