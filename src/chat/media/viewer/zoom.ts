import {
  getMidpoint,
  getPinchDistance,
  initialZoomView,
  type Point,
  type Size,
  type ZoomView,
  zoomAroundPoint,
} from '../../../shell/kit/zoomView';

/** The sizes of the frame and of the image at zoom 1. */
export interface Sizes {
  frame: Size;
  picture: Size;
}

export const MAX_ZOOM = 6;

function clampOffset(offset: number, picture: number, frame: number): number {
  const maxOffset = (picture - frame) / 2;
  return maxOffset > 0 ? Math.min(maxOffset, Math.max(-maxOffset, offset)) : 0;
}

/** Limits zoom and position, so that the image covers as much of the frame as possible. */
export function fitView({ zoom, x, y }: ZoomView, { frame, picture }: Sizes): ZoomView {
  const clampedZoom = Number.isFinite(zoom) ? Math.min(MAX_ZOOM, Math.max(1, zoom)) : 1;
  if (clampedZoom === 1) return initialZoomView;
  return {
    zoom: clampedZoom,
    x: clampOffset(x, picture.width * clampedZoom, frame.width),
    y: clampOffset(y, picture.height * clampedZoom, frame.height),
  };
}

/** Returns the zoom after a click on a zoom button. */
export const stepZoom = (zoom: number, factor: number) => Math.round(zoom * factor * 100) / 100;

export const wheelZoom = (zoom: number, deltaY: number) =>
  zoom * Math.exp(-Math.min(200, Math.max(-200, deltaY)) / 400);

/**
 * Moves an image with one finger, and also zooms it around the point between two fingers. Points
 * are relative to the centre of the frame.
 */
export const applyGesture = (start: ZoomView, from: Point[], to: Point[]): ZoomView =>
  zoomAroundPoint(
    start,
    getMidpoint(from),
    getMidpoint(to),
    (start.zoom * getPinchDistance(to)) / getPinchDistance(from),
  );
