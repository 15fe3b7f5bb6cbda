/*
 * Builds a face as a list of coloured rectangles, using the face's features, its palette and the
 * avatar's state. The helpers each return the blocks of one part, or an empty list if the face
 * lacks it. The final list depends on order, because later blocks cover earlier ones. The head
 * spans 18 to 82 across and 26 to 90 down, and the other parts are placed around it.
 */
import type { FaceId } from '../looks/catalogue';
import { type EarKind, faceFeatures } from './faceShapes';
import { beak, cheek, darken, type FacePalette, ink, lighten } from './palette';
import type { AvatarState } from './types';

/** A block: its corner, its size, its paint and how much of it is seen. */
export type Voxel = [
  x: number,
  y: number,
  width: number,
  height: number,
  paint: string,
  opacity?: number,
];

/** The same block at two places. */
const pair = (
  left: number,
  right: number,
  y: number,
  width: number,
  height: number,
  paint: string,
  opacity?: number,
): Voxel[] => [
  [left, y, width, height, paint, opacity],
  [right, y, width, height, paint, opacity],
];

/**
 * Ears mirror around x = 50, so left + right + width is 100: for 'tri', 18 + 66 + 16. Keep this
 * sum when changing a number. Many ears reach below the head's top edge at 26, and the head then
 * covers that part. The inner block follows the outer one so that it stays visible.
 */
function ears(kind: EarKind, isPanda: boolean, { base, dark, innerEar }: FacePalette): Voxel[] {
  switch (kind) {
    case 'tri':
      return [...pair(18, 66, 14, 16, 16, dark), ...pair(22, 70, 20, 8, 10, innerEar)];
    case 'tall':
      return [...pair(18, 68, 4, 14, 26, dark), ...pair(22, 72, 10, 6, 18, ink)];
    case 'round':
      return pair(14, 66, 14, 20, 18, isPanda ? ink : dark);
    case 'long':
      return [...pair(28, 58, 0, 14, 30, dark), ...pair(32, 62, 4, 6, 22, innerEar)];
    case 'bumps':
      return pair(20, 56, 14, 24, 22, base);
    case 'tufts':
      return pair(16, 72, 12, 12, 18, dark);
    case 'flop':
      return pair(10, 76, 26, 14, 22, dark);
    case 'big':
      return [...pair(4, 70, 18, 26, 26, dark), ...pair(10, 76, 24, 14, 14, innerEar)];
    case 'side':
      return pair(8, 78, 36, 14, 34, dark);
    case 'none':
      return [];
  }
}

/**
 * The white block of the fox and the penguin ends at 58 + 32 = 90, the lower edge of the head, so
 * it also covers the middle of the dark strip there.
 */
function mask(face: FaceId, { light }: FacePalette): Voxel[] {
  switch (faceFeatures[face].mask) {
    case 'panda':
      return pair(24, 56, 42, 20, 18, ink);
    case 'fox':
    case 'penguin':
      return [[26, 58, 48, 32, '#fff']];
    case 'owl':
      return pair(24, 54, 40, 22, 22, light);
    default:
      return [];
  }
}

/**
 * With bumps the eyes sit at the top, on the white blocks from 22 to 42 and 58 to 78. Working
 * moves them 3 to the right: the left eye then spans 27 to 41 and still fits. When done, the eyes
 * become flat lines, 4 high and without a highlight.
 */
function eyes(hasBumps: boolean, state: AvatarState): Voxel[] {
  const y = hasBumps ? 18 : 46;
  const shift = state === 'working' ? 3 : 0;
  const [left, right] = hasBumps ? [24, 60] : [30, 56];
  if (state === 'done') return pair(left + 1, right + 1, y + 6, 12, 4, ink);
  return [
    ...pair(left + shift, right + shift, y, 14, 14, ink),
    ...pair(left + shift + 8, right + shift + 8, y + 2, 4, 4, '#fff'),
  ];
}

/**
 * The koala shares the 'pig' shape but gets one solid ink block, without the two nostrils.
 */
function snout(face: FaceId, { dark, light }: FacePalette): Voxel[] {
  switch (faceFeatures[face].snout) {
    case 'beak':
      return [[44, 62, 12, 8, beak]];
    case 'pig':
      return face === 'koala'
        ? [[40, 62, 20, 12, ink]]
        : [[40, 62, 20, 12, dark], ...pair(44, 52, 66, 4, 4, ink)];
    case 'muzzle':
      return [
        [38, 62, 24, 16, light],
        [45, 62, 10, 6, ink],
      ];
    case 'nose':
      return [[46, 62, 8, 5, ink]];
    case 'smile':
      return [];
  }
}

/** All blocks of a face, from the back to the front. */
export function listVoxels(face: FaceId, palette: FacePalette, state: AvatarState): Voxel[] {
  const features = faceFeatures[face];
  const hasBumps = features.ears === 'bumps';
  const isWide = features.snout === 'smile' || state === 'working';
  // The order is the layering. The mane comes first and spans 10 to 90 across, so 8 units show on
  // each side of the head. The mask precedes the eyes and the snout precedes the mouth, or they
  // would be hidden. The wide mouth is one block from 38 to 62; otherwise there are two short
  // ones, at 42 and 52.
  return [
    ...(features.extra === 'mane'
      ? ([[10, 18, 80, 80, darken(palette.base, 0.35)]] satisfies Voxel[])
      : []),
    ...ears(features.ears, features.mask === 'panda', palette),
    [18, 26, 64, 64, palette.base],
    [18, 26, 64, 6, lighten(palette.base, 0.25)],
    [18, 84, 64, 6, palette.dark],
    ...mask(face, palette),
    ...(hasBumps ? pair(22, 58, 16, 20, 16, '#fff') : []),
    ...eyes(hasBumps, state),
    ...pair(22, 70, 64, 8, 6, cheek, 0.7),
    ...snout(face, palette),
    ...(isWide ? ([[38, 72, 24, 4, ink]] satisfies Voxel[]) : pair(42, 52, 72, 6, 3, ink)),
  ];
}
