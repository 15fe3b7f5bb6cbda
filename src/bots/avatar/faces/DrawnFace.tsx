/*
 * Renders the SVG of a drawn avatar and chooses one of two paths by pack. Animal packs go through
 * ColoredAnimal, which derives the palette and adds the toy gradient. The packs `blocks` and
 * `marks` use a component that is imported on demand.
 */
import { useId } from 'react';
import { createLazyFaceHook } from '../createLazyFaceHook';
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
 * The condition is evaluated once, when this module loads, so a later change of pack does not
 * alter it.
 */
const useNonAnimalFace = createLazyFaceHook(
  async () => (await import('./NonAnimalFace')).NonAnimalFace,
  ['blocks', 'marks'].includes(currentMascotPack()),
);

function LazyNonAnimalFace(props: DrawnFaceProps) {
  const NonAnimalFace = useNonAnimalFace();
  // The circle is a placeholder that prevents a layout shift.
  return NonAnimalFace ? (
    <NonAnimalFace {...props} />
  ) : (
    <circle cx="50" cy="50" r="46" opacity="0.1" />
  );
}

function ColoredAnimal({ pack, face, color, state }: DrawnFaceProps) {
  // The id is used inside `url(#...)`, so punctuation from useId, such as colons, is removed. The
  // leading letter keeps it from starting with a digit.
  const id = `m${useId().replace(/[^A-Za-z0-9]/g, '')}`;
  const palette = facePalette(color);
  const faceProps = { face: mascotFace(face), palette, state };
  if (pack !== 'toys') return <AnimalFace {...faceProps} />;
  return (
    <>
      <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
        <stop stopColor={palette.top} />
        <stop offset="1" stopColor={palette.dark} />
      </linearGradient>
      <AnimalFace {...faceProps} toyPaint={`url(#${id})`} />
    </>
  );
}

export function DrawnFace({ size, ...face }: DrawnFaceProps & { size: number }) {
  // This excludes two packs instead of listing the animal ones, so `lumi` and `portraits` would
  // get the flat animal here.
  const isAnimal = face.pack !== 'blocks' && face.pack !== 'marks';
  return (
    <svg width={size} height={size} viewBox="0 0 100 100" focusable="false" aria-hidden="true">
      {isAnimal ? <ColoredAnimal {...face} /> : <LazyNonAnimalFace {...face} />}
    </svg>
  );
}
