/*
 * Draws a block face by turning the rectangles of listVoxels into SVG elements in the given order,
 * so that later ones cover earlier ones.
 */
import type { FaceProps } from './types';
import { listVoxels } from './voxels';

export function VoxelFace({ face, palette, state }: FaceProps) {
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
