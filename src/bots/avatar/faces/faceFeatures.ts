/*
 * Describes each animal as a combination of shared parts. AnimalFace and the block faces read the
 * same rows, and each draws the kinds in its own way.
 */
import type { FaceId } from '../looks/catalogue';

/**
 * A new kind needs shapes in Ears, which draws nothing for a missing entry, and a case in
 * makeEars.
 */
export type EarKind =
  'tri' | 'tall' | 'round' | 'long' | 'bumps' | 'tufts' | 'flop' | 'big' | 'side' | 'none';

export interface FaceFeatures {
  ears: EarKind;
  snout: 'nose' | 'muzzle' | 'smile' | 'beak' | 'pig';
  mask?: 'fox' | 'panda' | 'owl' | 'penguin';
  extra?: 'whiskers' | 'mane';
  /** Rotation of the face in degrees. */
  tilt: number;
}

/**
 * The Record type demands a row for each id in `mascotFaces`. The block faces do not use `tilt`.
 */
export const faceFeatures: Readonly<Record<FaceId, FaceFeatures>> = {
  cat: { ears: 'tri', snout: 'nose', extra: 'whiskers', tilt: -6 },
  fox: { ears: 'tall', snout: 'nose', mask: 'fox', tilt: 5 },
  bear: { ears: 'round', snout: 'muzzle', tilt: -3 },
  bunny: { ears: 'long', snout: 'nose', tilt: 7 },
  panda: { ears: 'round', snout: 'nose', mask: 'panda', tilt: -5 },
  frog: { ears: 'bumps', snout: 'smile', tilt: 4 },
  owl: { ears: 'tufts', snout: 'beak', mask: 'owl', tilt: -4 },
  pig: { ears: 'flop', snout: 'pig', tilt: 6 },
  mouse: { ears: 'big', snout: 'nose', extra: 'whiskers', tilt: -7 },
  dog: { ears: 'side', snout: 'muzzle', tilt: 3 },
  koala: { ears: 'big', snout: 'pig', tilt: -2 },
  penguin: { ears: 'none', snout: 'beak', mask: 'penguin', tilt: 5 },
  lion: { ears: 'round', snout: 'muzzle', extra: 'mane', tilt: -4 },
};
