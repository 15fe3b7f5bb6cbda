import { useId } from 'react';
import { mascotFace, type PackId, roleForFace } from '../looks/catalogue';
import { AnimalFace } from './AnimalFace';
import { facePalette } from './palette';
import { RoleEmblem } from './RoleEmblem';
import type { AvatarState } from './types';
import { VoxelFace } from './VoxelFace';

export interface DrawnFaceProps {
  pack: PackId;
  face: string;
  color: string;
  size: number;
  state: AvatarState;
}

function Face({ pack, face: wanted, color, state }: Omit<DrawnFaceProps, 'size'>) {
  const id = `m${useId().replace(/[^A-Za-z0-9]/g, '')}`;
  if (pack === 'marks') return <RoleEmblem role={roleForFace(wanted)} color={color} id={id} />;
  const palette = facePalette(color);
  const face = { face: mascotFace(wanted), palette, state };
  if (pack === 'blocks') return <VoxelFace {...face} />;
  if (pack !== 'toys') return <AnimalFace {...face} />;
  return (
    <>
      <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
        <stop stopColor={palette.top} />
        <stop offset="1" stopColor={palette.dark} />
      </linearGradient>
      <AnimalFace {...face} toyPaint={`url(#${id})`} />
    </>
  );
}

/** Smaller faces stand in lists by the dozen, where their blinking costs more than it shows. */
const smallestBlinking = 64;

/** The faces that are drawn in the page itself. */
export function DrawnFace({ size, ...face }: DrawnFaceProps) {
  return (
    <svg
      className={size < smallestBlinking ? undefined : 'r18-blinks'}
      width={size}
      height={size}
      viewBox="0 0 100 100"
      focusable="false"
      aria-hidden="true"
    >
      <Face {...face} />
    </svg>
  );
}
