export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** The zoom factor and the offset of an enlarged image. */
export interface ZoomView extends Point {
  zoom: number;
}

export const initialZoomView: ZoomView = { zoom: 1, x: 0, y: 0 };

export const getMidpoint = (points: Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
});

/** The distance between two fingers, or 1 for a single finger. */
export const getPinchDistance = ([first, second]: Point[]) =>
  first && second ? Math.max(1, Math.hypot(first.x - second.x, first.y - second.y)) : 1;

/**
 * Changes the zoom factor and moves the point of the image at `from` to `to`. Both positions are
 * relative to the point around which the image is scaled.
 */
export function zoomAroundPoint(view: ZoomView, from: Point, to: Point, zoom: number): ZoomView {
  const factor = zoom / view.zoom;
  return {
    zoom,
    x: to.x - (from.x - view.x) * factor,
    y: to.y - (from.y - view.y) * factor,
  };
}
