export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** How far a picture is enlarged, and how far it has been moved. */
export interface View extends Point {
  zoom: number;
}

export const wholePicture: View = { zoom: 1, x: 0, y: 0 };

export const middleOf = (points: Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
});

/** How far two fingers are apart; 1 for a single one. */
export const spreadOf = ([first, second]: Point[]) =>
  first && second ? Math.max(1, Math.hypot(first.x - second.x, first.y - second.y)) : 1;

/**
 * The view at another zoom that brings the spot under `from` to `to`. Both are measured from the
 * point around which the picture grows.
 */
export function moveSpot(view: View, from: Point, to: Point, zoom: number): View {
  const factor = zoom / view.zoom;
  return {
    zoom,
    x: to.x - (from.x - view.x) * factor,
    y: to.y - (from.y - view.y) * factor,
  };
}
