/**
 * Models the shapes drawn on an image and paints them on a canvas. A drag grows a shape through
 * extendShape, which returns a new object, and drawShape paints it with a scale that the caller
 * gets from getStrokeScale.
 */
export type MarkupTool = 'marker' | 'arrow' | 'rect';

/** Coordinates in image pixels. */
export interface Point {
  x: number;
  y: number;
}

export interface Shape {
  tool: MarkupTool;
  color: string;
  /** All points of a marker stroke; the start and the end of an arrow or a rectangle. */
  points: Point[];
}

/**
 * In radians, measured from the shaft to either side of the head.
 */
const arrowHeadAngle = 0.45;

/** Scales strokes with the image width, so that they look alike on all images. */
export const getStrokeScale = (pictureWidth: number): number => Math.max(1, pictureWidth / 900);

/**
 * A marker collects each point, while the other tools keep their start and replace the end.
 */
export const extendShape = (shape: Shape, point: Point): Shape => ({
  ...shape,
  points: [...(shape.tool === 'marker' ? shape.points : shape.points.slice(0, 1)), point],
});

function getArrowHeadCorners(from: Point, to: Point, length: number): Point[] {
  const direction = Math.atan2(to.y - from.y, to.x - from.x);
  return [-arrowHeadAngle, arrowHeadAngle].map((turn) => ({
    x: to.x - length * Math.cos(direction + turn),
    y: to.y - length * Math.sin(direction + turn),
  }));
}

/**
 * The first lineTo on an empty path only sets the starting point, so no moveTo is needed.
 */
function tracePath(context: CanvasRenderingContext2D, points: Point[]): void {
  context.beginPath();
  for (const { x, y } of points) context.lineTo(x, y);
}

export function drawShape(
  context: CanvasRenderingContext2D,
  { tool, color, points }: Shape,
  scale: number,
): void {
  const [first] = points;
  const last = points.at(-1);
  if (!first || !last) return;
  context.save();
  context.strokeStyle = color;
  context.fillStyle = color;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.lineWidth = (tool === 'marker' ? 6 : 4) * scale;
  if (tool === 'marker') {
    context.globalAlpha = 0.85;
    tracePath(context, points);
    context.stroke();
  } else if (points.length > 1 && tool === 'rect') {
    // Dragging up or left gives a negative width or height, which strokeRect accepts.
    context.strokeRect(first.x, first.y, last.x - first.x, last.y - first.y);
  } else if (points.length > 1) {
    tracePath(context, [first, last]);
    context.stroke();
    tracePath(context, [last, ...getArrowHeadCorners(first, last, 18 * scale)]);
    // Filling closes the triangle from the last corner back to the tip.
    context.fill();
  }
  context.restore();
}
