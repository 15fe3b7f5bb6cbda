/*
 * Draws a face as inline SVG on a 100 by 100 canvas that scales to the requested size. The packs
 * 'blocks' and 'marks' use a component that is loaded separately, and the other packs use the
 * animal face that is bundled here.
 */
import { useId } from 'react';
import { laterFace } from '../laterFace';
import { mascotFace, type PackId } from '../looks/catalogue';
import { currentMascotPack } from '../looks/packStore';
import { AnimalFace } from './AnimalFace';
import { facePalette } from './palette';
import type { AvatarState } from './types';

export interface DrawnFaceProps {
  pack: PackId;
  face: string;
  color: string;
  state: AvatarState;
}

/**
 * The second argument is evaluated once, when this module loads. It tells whether the device's
 * pack needs the block face; a pack chosen later does not change it.
 */
const useBlockFace = laterFace(
  async () => (await import('./BlockFace')).BlockFace,
  ['blocks', 'marks'].includes(currentMascotPack()),
);

function BlocksOrMark(props: DrawnFaceProps) {
  const BlockFace = useBlockFace();
  // The disc holds the place of the face, so that nothing jumps.
  return BlockFace ? <BlockFace {...props} /> : <circle cx="50" cy="50" r="46" opacity="0.1" />;
}

function Animal({ pack, face, color, state }: DrawnFaceProps) {
  // The id must be unique in the page, or two toys would share one gradient. React's ids can
  // contain characters such as colons, so these are removed before the id is used in url(#...).
  // The leading letter keeps it a valid name.
  const id = `m${useId().replace(/[^A-Za-z0-9]/g, '')}`;
  const palette = facePalette(color);
  const animal = { face: mascotFace(face), palette, state };
  if (pack !== 'toys') return <AnimalFace {...animal} />;
  return (
    <>
      <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
        <stop stopColor={palette.top} />
        <stop offset="1" stopColor={palette.dark} />
      </linearGradient>
      <AnimalFace {...animal} toyPaint={`url(#${id})`} />
    </>
  );
}

/** The faces that are drawn in the page itself. */
export function DrawnFace({ size, ...face }: DrawnFaceProps & { size: number }) {
  // Any pack other than these two is drawn as an animal, so a new pack lands there unless it is
  // added here.
  const isAnimal = face.pack !== 'blocks' && face.pack !== 'marks';
  return (
    <svg width={size} height={size} viewBox="0 0 100 100" focusable="false" aria-hidden="true">
      {isAnimal ? <Animal {...face} /> : <BlocksOrMark {...face} />}
    </svg>
  );
}
