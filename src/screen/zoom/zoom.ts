import {
  initialZoomView,
  type Point,
  type Size,
  type ZoomView,
  zoomAroundPoint,
} from '../../shell/kit/zoomView';

/*
 * A live screen grows around its upper left corner, so that its place on the page always gives the
 * spot of the remote screen under the pointer.
 */

const minZoom = 1;
const maxZoom = 4;
const zoomSteps = [1, 1.5, 2, 3, 4];

export const isZoomed = (zoom: number): boolean => zoom > 1.001;
export const isLargest = (zoom: number): boolean => zoom >= maxZoom - 0.001;

export const clampZoom = (zoom: number): number =>
  Number.isFinite(zoom) ? Math.min(maxZoom, Math.max(minZoom, zoom)) : 1;

/** Two fingers may pull a little beyond the limits. */
export function rubberBandZoom(zoom: number): number {
  const nearest = clampZoom(zoom);
  return Number.isFinite(zoom) ? nearest + (zoom - nearest) * 0.25 : nearest;
}

export const nextZoomStep = (zoom: number, direction: 'in' | 'out'): number =>
  direction === 'in'
    ? (zoomSteps.find((step) => step > zoom + 0.01) ?? maxZoom)
    : (zoomSteps.findLast((step) => step < zoom - 0.01) ?? minZoom);

const limit = (offset: number, least: number): number => Math.min(0, Math.max(least, offset));

/** The nearest view whose picture leaves nothing of its place empty. */
export function clampPan({ zoom, x, y }: ZoomView, { width, height }: Size): ZoomView {
  if (zoom <= 1 || !(width > 0 && height > 0)) return { zoom: Math.max(0, zoom), x: 0, y: 0 };
  return { zoom, x: limit(x, width - width * zoom), y: limit(y, height - height * zoom) };
}

export const panBy = (view: ZoomView, { x, y }: Point, size: Size): ZoomView =>
  clampPan({ zoom: view.zoom, x: view.x + x, y: view.y + y }, size);

/** The view at another zoom in which `point` still shows the same spot. */
export const zoomAtPoint = (view: ZoomView, zoom: number, point: Point, size: Size): ZoomView =>
  clampPan(zoomAroundPoint(view, point, point, clampZoom(zoom)), size);

export const isWhole = ({ zoom, x, y }: ZoomView): boolean =>
  zoom === initialZoomView.zoom && x === 0 && y === 0;

export const zoomTransform = (view: ZoomView): string =>
  isWhole(view) ? 'none' : `translate(${view.x}px, ${view.y}px) scale(${view.zoom})`;

export const zoomLabel = (zoom: number): string => `${Math.round(zoom * 10) / 10}×`;

export function elementSize(element: HTMLElement | null): Size {
  return {
    width: element?.offsetWidth || element?.clientWidth || 0,
    height: element?.offsetHeight || element?.clientHeight || 0,
  };
}

/** How much a screen must shrink to stand whole in a box. */
export const fitScale = (box: Size, frame: Size): number =>
  Math.min(box.width, box.height, frame.width, frame.height) > 0
    ? Math.min(box.width / frame.width, box.height / frame.height)
    : 1;

/** How far to scroll so that the spot under `focus` stays there when the canvas changes its size. */
export function focalScroll(focus: number, start: number, size: number, newSize: number): number {
  const part = size === 0 ? 0.5 : (focus - start) / size;
  return Math.max(0, Math.min(1, Math.max(0, part)) * newSize - focus);
}
