import type { EyeFamily } from './families';
import type { Point } from './geometry';

export type EyeDetail = 'full' | 'medium' | 'small';
export type EyeState = 'idle' | 'working' | 'approval' | 'specialist' | 'done';

/** One ring as it is drawn; lengths in drawing units, angles in degrees. */
export interface EyeRingSpec {
  /** The ring's place in the whole tunnel, 0 at the rim. */
  id: number;
  u: number;
  /** From 0 at the rim to 1 at the deepest ring. */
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
  /** Seconds for a turn; negative turns the other way. */
  period: number;
  /** Scale of the ring while the eye blinks. */
  blink: number;
}

/** A whole eye, generated from its seed. */
export interface EyeSpec {
  seed: string;
  palette: EyeFamily;
  detail: EyeDetail;
  ringCount: number;
  /** Ratio between the radii of neighbouring rings. */
  growth: number;
  /** Turn of the tunnel per ring in radians. */
  curve: number;
  /** Degrees by which each further ring starts later. */
  twist: number;
  vanish: Point;
  style: 'hairline' | 'bold';
  smallRings: number;
  arcs: boolean;
  band0: number;
  /** 2 for circles, more for rounded squares. */
  aperture: number;
  moire: number;
  stars: number;
  speed: number;
  direction: 1 | -1;
  glow: number;
  glowSize: number;
  /** Turn of the metal's sheen in radians per second. */
  sheenSpeed: number;
  /** Seconds between two blinks. */
  blink: { min: number; max: number };
  /** Seconds of one breath. */
  breath: number;
  voidR: number;
  center: Point;
  pupils: 1 | 2;
  /** From `center` to the lights. */
  light: Point;
  rings: EyeRingSpec[];
  R0: number;
  /** The same for the same look, at every level of detail. */
  sig: string;
}
