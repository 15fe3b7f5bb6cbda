import {
  initialZoomView,
  type Point,
  type Size,
  type ZoomView,
  zoomAroundPoint,
} from '../../shell/kit/zoomView';

/* Calculates how far a live screen is zoomed and moved. It is scaled from its top left corner, so
   that its bounding box is enough to convert a pointer position into a point on the remote
   screen. */

const minZoom = 1;
const maxZoom = 4;
const zoomSteps = [1, 1.5, 2, 3, 4];

export const isZoomed = (zoom: number): boolean => zoom > 1.001;
export const isMaxZoom = (zoom: number): boolean => zoom >= maxZoom - 0.001;

export const clampZoom = (zoom: number): number =>
  Number.isFinite(zoom) ? Math.min(maxZoom, Math.max(minZoom, zoom)) : 1;

/** Lets a pinch exceed the zoom limits a little, like a rubber band. */
export function rubberBandZoom(zoom: number): number {
  const nearest = clampZoom(zoom);
  return Number.isFinite(zoom) ? nearest + (zoom - nearest) * 0.25 : nearest;
}

export const nextZoomStep = (zoom: number, direction: 'in' | 'out'): number =>
  direction === 'in'
    ? (zoomSteps.find((step) => step > zoom + 0.01) ?? maxZoom)
    : (zoomSteps.findLast((step) => step < zoom - 0.01) ?? minZoom);

const clampOffset = (offset: number, min: number): number => Math.min(0, Math.max(min, offset));

/** Returns the nearest view in which the picture covers its whole area. */
export function clampPan({ zoom, x, y }: ZoomView, { width, height }: Size): ZoomView {
  if (zoom <= 1 || !(width > 0 && height > 0)) return { zoom: Math.max(0, zoom), x: 0, y: 0 };
  return {
    zoom,
    x: clampOffset(x, width - width * zoom),
    y: clampOffset(y, height - height * zoom),
  };
}

export const panBy = (view: ZoomView, { x, y }: Point, size: Size): ZoomView =>
  clampPan({ zoom: view.zoom, x: view.x + x, y: view.y + y }, size);

/** Changes the zoom so that `point` keeps showing the same part of the picture. */
export const zoomAtPoint = (view: ZoomView, zoom: number, point: Point, size: Size): ZoomView =>
  clampPan(zoomAroundPoint(view, point, point, clampZoom(zoom)), size);

export const isInitialView = ({ zoom, x, y }: ZoomView): boolean =>
  zoom === initialZoomView.zoom && x === 0 && y === 0;

export const zoomTransform = (view: ZoomView): string =>
  isInitialView(view) ? 'none' : `translate(${view.x}px, ${view.y}px) scale(${view.zoom})`;

export const zoomLabel = (zoom: number): string => `${Math.round(zoom * 10) / 10}×`;

export function elementSize(element: HTMLElement | null): Size {
  return {
    width: element?.offsetWidth || element?.clientWidth || 0,
    height: element?.offsetHeight || element?.clientHeight || 0,
  };
}

/** The scale at which a screen fits into a box. */
export const fitScale = (box: Size, frame: Size): number =>
  Math.min(box.width, box.height, frame.width, frame.height) > 0
    ? Math.min(box.width / frame.width, box.height / frame.height)
    : 1;

/**
 * Returns the scroll offset at which the point under `focus` stays in place when the canvas is
 * resized.
 */
export function focalScroll(focus: number, start: number, size: number, newSize: number): number {
  const part = size === 0 ? 0.5 : (focus - start) / size;
  return Math.max(0, Math.min(1, Math.max(0, part)) * newSize - focus);
}
