/*
 * Builds the block version of an animal face as a flat list of rectangles in a 100 by 100 space.
 * listVoxels looks up the features of the face, and small builders turn ears, mask, eyes and snout
 * into rectangles for one list. There is no depth value: a rectangle covers those before it, so
 * the order in listVoxels is part of the drawing.
 */
import type { FaceId } from '../looks/catalogue';
import { type EarKind, faceFeatures } from './faceFeatures';
import { beak, cheek, darken, type FacePalette, ink, lighten } from './palette';
import type { AvatarState } from './types';

/**
 * A missing opacity leaves the SVG attribute off, which means fully opaque.
 */
export type Voxel = [
  x: number,
  y: number,
  width: number,
  height: number,
  paint: string,
  opacity?: number,
];

/** Returns the same rectangle at two horizontal positions. */
const makePair = (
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
 * The right ear mirrors the left one around x 50, so its position is 100 minus left minus width:
 * 100 - 18 - 16 = 66 for `tri`. The head is painted later and hides the parts of the ears that
 * overlap it.
 */
function makeEars(kind: EarKind, isPanda: boolean, { base, dark, innerEar }: FacePalette): Voxel[] {
  switch (kind) {
    case 'tri':
      return [...makePair(18, 66, 14, 16, 16, dark), ...makePair(22, 70, 20, 8, 10, innerEar)];
    case 'tall':
      return [...makePair(18, 68, 4, 14, 26, dark), ...makePair(22, 72, 10, 6, 18, ink)];
    case 'round':
      // The panda gets ink ears, while bear and lion use the dark shade.
      return makePair(14, 66, 14, 20, 18, isPanda ? ink : dark);
    case 'long':
      return [...makePair(28, 58, 0, 14, 30, dark), ...makePair(32, 62, 4, 6, 22, innerEar)];
    case 'bumps':
      return makePair(20, 56, 14, 24, 22, base);
    case 'tufts':
      return makePair(16, 72, 12, 12, 18, dark);
    case 'flop':
      return makePair(10, 76, 26, 14, 22, dark);
    case 'big':
      return [...makePair(4, 70, 18, 26, 26, dark), ...makePair(10, 76, 24, 14, 14, innerEar)];
    case 'side':
      return makePair(8, 78, 36, 14, 34, dark);
    case 'none':
      return [];
  }
}

function makeMask(face: FaceId, { light }: FacePalette): Voxel[] {
  switch (faceFeatures[face].mask) {
    case 'panda':
      return makePair(24, 56, 42, 20, 18, ink);
    case 'fox':
    case 'penguin':
      // Reaches from y 58 to the chin at y 90 and covers the middle of the dark bottom stripe.
      return [[26, 58, 48, 32, '#fff']];
    case 'owl':
      return makePair(24, 54, 40, 22, 22, light);
    default:
      return [];
  }
}

function makeEyes(hasBumps: boolean, state: AvatarState): Voxel[] {
  const y = hasBumps ? 18 : 46;
  // Eyes and highlights move together: on a face without bumps, working eyes start at x 33 and 59
  // and their highlights at 41 and 67.
  const shift = state === 'working' ? 3 : 0;
  const [left, right] = hasBumps ? [24, 60] : [30, 56];
  // Closed eyes are bars 12 wide, one unit in from each side of the open eye, and have no
  // highlight.
  if (state === 'done') return makePair(left + 1, right + 1, y + 6, 12, 4, ink);
  return [
    ...makePair(left + shift, right + shift, y, 14, 14, ink),
    ...makePair(left + shift + 8, right + shift + 8, y + 2, 4, 4, '#fff'),
  ];
}

function makeSnout(face: FaceId, { dark, light }: FacePalette): Voxel[] {
  switch (faceFeatures[face].snout) {
    case 'beak':
      return [[44, 62, 12, 8, beak]];
    case 'pig':
      // The same exception as in PigSnout: the koala has a plain ink nose, the pig a dark snout
      // with two nostrils.
      return face === 'koala'
        ? [[40, 62, 20, 12, ink]]
        : [[40, 62, 20, 12, dark], ...makePair(44, 52, 66, 4, 4, ink)];
    case 'muzzle':
      return [
        [38, 62, 24, 16, light],
        [45, 62, 10, 6, ink],
      ];
    case 'nose':
      return [[46, 62, 8, 5, ink]];
    // The frog has no nose. Its mouth comes from `isWide` in listVoxels.
    case 'smile':
      return [];
  }
}

/** Returns all rectangles of a face, from back to front. */
export function listVoxels(face: FaceId, palette: FacePalette, state: AvatarState): Voxel[] {
  const features = faceFeatures[face];
  const hasBumps = features.ears === 'bumps';
  // One bar 24 wide is the mouth of a `smile` face in each state, and of other faces while
  // working. Otherwise two short bars at x 42 and 52 form the mouth.
  const isWide = features.snout === 'smile' || state === 'working';
  // The mane extends 8 units beyond the head on each side, from x 10 to 90 against 18 to 82. The
  // mask and the whites of the bumps must precede the eyes, which they would otherwise cover.
  return [
    ...(features.extra === 'mane'
      ? ([[10, 18, 80, 80, darken(palette.base, 0.35)]] satisfies Voxel[])
      : []),
    ...makeEars(features.ears, features.mask === 'panda', palette),
    [18, 26, 64, 64, palette.base],
    [18, 26, 64, 6, lighten(palette.base, 0.25)],
    [18, 84, 64, 6, palette.dark],
    ...makeMask(face, palette),
    ...(hasBumps ? makePair(22, 58, 16, 20, 16, '#fff') : []),
    ...makeEyes(hasBumps, state),
    ...makePair(22, 70, 64, 8, 6, cheek, 0.7),
    ...makeSnout(face, palette),
    ...(isWide ? ([[38, 72, 24, 4, ink]] satisfies Voxel[]) : makePair(42, 52, 72, 6, 3, ink)),
  ];
}
