/*
 * Supplies the avatars that DrawnFace imports on demand. For `marks` the face is turned into a
 * role and shown as its emblem; another pack value ends up as a face made of rectangles.
 */
import { useId } from 'react';
import { mascotFace, roleForFace } from '../looks/catalogue';
import type { DrawnFaceProps } from './DrawnFace';
import { facePalette } from './palette';
import { RoleEmblem } from './RoleEmblem';
import type { FaceProps } from './types';
import { listVoxels } from './voxels';

/**
 * Paint order is list order. Two rectangles with the same geometry and paint would share a React
 * key.
 */
function VoxelFace({ face, palette, state }: FaceProps) {
  return (
    <g shapeRendering="crispEdges">
      {listVoxels(face, palette, state).map(([x, y, width, height, paint, opacity]) => (
        <rect
          key={`${x} ${y} ${width} ${height} ${paint}`}
          x={x}
          y={y}
          width={width}
          height={height}
          fill={paint}
          opacity={opacity}
        />
      ))}
    </g>
  );
}

/** The faces of the packs "blocks" and "marks". */
export function NonAnimalFace({ pack, face, color, state }: DrawnFaceProps) {
  const id = `m${useId().replace(/[^A-Za-z0-9]/g, '')}`;
  // Roles repeat after 12 faces, so `lion` at index 12 gets the same role as `cat`.
  if (pack === 'marks') return <RoleEmblem role={roleForFace(face)} color={color} id={id} />;
  return <VoxelFace face={mascotFace(face)} palette={facePalette(color)} state={state} />;
}
