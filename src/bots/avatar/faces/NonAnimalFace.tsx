import { useId } from 'react';
import { mascotFace, roleForFace } from '../looks/catalogue';
import type { DrawnFaceProps } from './DrawnFace';
import { facePalette } from './palette';
import { RoleEmblem } from './RoleEmblem';
import { VoxelFace } from './VoxelFace';

/** The faces of the packs "blocks" and "marks". */
export function NonAnimalFace({ pack, face, color, state }: DrawnFaceProps) {
  const id = `m${useId().replace(/[^A-Za-z0-9]/g, '')}`;
  if (pack === 'marks') return <RoleEmblem role={roleForFace(face)} color={color} id={id} />;
  return <VoxelFace face={mascotFace(face)} palette={facePalette(color)} state={state} />;
}
