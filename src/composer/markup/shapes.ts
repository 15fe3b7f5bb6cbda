export type MarkupTool = 'marker' | 'arrow' | 'rect';

/** In pixels of the picture. */
export interface Point {
  x: number;
  y: number;
}

export interface Shape {
  tool: MarkupTool;
  color: string;
  /** A marker keeps its whole way, an arrow and a box their two ends. */
  points: Point[];
}

const headAngle = 0.45;

/** Marks grow with the picture, so that they look alike on all. */
export const markScale = (pictureWidth: number): number => Math.max(1, pictureWidth / 900);

export const extendShape = (shape: Shape, point: Point): Shape => ({
  ...shape,
  points: [...(shape.tool === 'marker' ? shape.points : shape.points.slice(0, 1)), point],
});

/** The two rear corners of an arrow's head. */
function headCorners(from: Point, to: Point, length: number): Point[] {
  const direction = Math.atan2(to.y - from.y, to.x - from.x);
  return [-headAngle, headAngle].map((turn) => ({
    x: to.x - length * Math.cos(direction + turn),
    y: to.y - length * Math.sin(direction + turn),
  }));
}

function tracePath(surface: CanvasRenderingContext2D, points: Point[]): void {
  surface.beginPath();
  for (const { x, y } of points) surface.lineTo(x, y);
}

export function drawShape(
  surface: CanvasRenderingContext2D,
  { tool, color, points }: Shape,
  scale: number,
): void {
  const [first] = points;
  const last = points.at(-1);
  if (!first || !last) return;
  surface.save();
  surface.strokeStyle = color;
  surface.fillStyle = color;
  surface.lineCap = 'round';
  surface.lineJoin = 'round';
  surface.lineWidth = (tool === 'marker' ? 6 : 4) * scale;
  if (tool === 'marker') {
    surface.globalAlpha = 0.85;
    tracePath(surface, points);
    surface.stroke();
  } else if (points.length > 1 && tool === 'rect') {
    surface.strokeRect(first.x, first.y, last.x - first.x, last.y - first.y);
  } else if (points.length > 1) {
    tracePath(surface, [first, last]);
    surface.stroke();
    tracePath(surface, [last, ...headCorners(first, last, 18 * scale)]);
    surface.fill();
  }
  surface.restore();
}
