import type { Gaze } from '../life/gaze';
import type { Point } from '../model/geometry';
import type { EyeSpec } from '../model/types';

type Disc = Point & { r: number };

/** Where the eye of a face sits, and where it looks by itself. */
export interface FaceShape {
  opening: { x: number; y: number; width: number; height: number; rx: number; ry: number };
  gaze: Gaze;
  pupil: Disc;
  glints: Disc[];
}

const width = 106;
const height = 88;

/** One lamp lights the whole family: every glint sits up on the right. */
const glintPlaces: Record<EyeSpec['pupils'], Disc[]> = {
  1: [{ x: 0.34, y: -0.36, r: 0.33 }],
  2: [
    { x: 0.34, y: -0.36, r: 0.3 },
    { x: -0.3, y: 0.38, r: 0.16 },
  ],
};

/** Turns the tunnel into a face: its vanishing point is where the eye looks. */
export function faceShape({ vanish, detail, aperture, voidR, pupils }: EyeSpec): FaceShape {
  // Small eyes lean 1.6 times further, and a bot looks the same way at every size.
  const lean = detail === 'small' ? 1 / 1.6 : 1;
  const look = { x: vanish.x * lean, y: vanish.y * lean };
  const center = { x: 100 + look.x * 0.3, y: 102 + look.y * 0.28 };
  const rest = { x: look.x * 0.52, y: look.y * 0.34 };
  const pupil = { x: center.x + rest.x, y: center.y + rest.y, r: 18 + voidR * 0.42 };
  const roundness = aperture === 2 ? 1 : 0.82;
  return {
    opening: {
      x: center.x - width / 2,
      y: center.y - height / 2,
      width,
      height,
      rx: (width / 2) * roundness,
      ry: (height / 2) * roundness,
    },
    gaze: { center, rest, reach: 16 },
    pupil,
    glints: glintPlaces[pupils].map(({ x, y, r }) => ({
      x: pupil.x + x * pupil.r,
      y: pupil.y + y * pupil.r,
      r: r * pupil.r,
    })),
  };
}
