import {
  getMidpoint,
  getPinchDistance,
  initialZoomView,
  type Point,
  type Size,
  type ZoomView,
  zoomAroundPoint,
} from '../../../shell/kit/zoomView';

/** The frame, and the picture in it at zoom 1. */
export interface Sizes {
  frame: Size;
  picture: Size;
}

export const maxZoom = 6;

function keepInside(offset: number, picture: number, frame: number): number {
  const room = (picture - frame) / 2;
  return room > 0 ? Math.min(room, Math.max(-room, offset)) : 0;
}

/** The nearest view whose picture leaves no more of the frame empty than it must. */
export function fitView({ zoom, x, y }: ZoomView, { frame, picture }: Sizes): ZoomView {
  const allowed = Number.isFinite(zoom) ? Math.min(maxZoom, Math.max(1, zoom)) : 1;
  if (allowed === 1) return initialZoomView;
  return {
    zoom: allowed,
    x: keepInside(x, picture.width * allowed, frame.width),
    y: keepInside(y, picture.height * allowed, frame.height),
  };
}

/** What a press on a zoom button leads to. */
export const stepZoom = (zoom: number, factor: number) => Math.round(zoom * factor * 100) / 100;

export const wheelZoom = (zoom: number, deltaY: number) =>
  zoom * Math.exp(-Math.min(200, Math.max(-200, deltaY)) / 400);

/**
 * Where fingers have taken a picture: one moves it, two also enlarge it around the place between
 * them. The points are measured from the middle of the frame.
 */
export const followFingers = (start: ZoomView, from: Point[], to: Point[]): ZoomView =>
  zoomAroundPoint(
    start,
    getMidpoint(from),
    getMidpoint(to),
    (start.zoom * getPinchDistance(to)) / getPinchDistance(from),
  );
