import { createStore } from '../../engine/store';
import {
  getMidpoint,
  getPinchDistance,
  initialZoomView,
  type Point,
  type Size,
  type ZoomView,
  zoomAroundPoint,
} from '../../shell/kit/zoomView';
import {
  clampPan,
  clampZoom,
  isInitialView,
  isZoomed,
  nextZoomStep,
  panBy,
  rubberBandZoom,
  zoomAtPoint,
} from './zoom';

const SNAP_BACK_ZOOM = 1.04;
const PAN_THRESHOLD_PX = 8;

/** The used fields of a pointer event. */
export interface ZoomPointerEvent {
  pointerId: number;
  pointerType: string;
  button: number;
  clientX: number;
  clientY: number;
}

interface ZoomPanOptions {
  size(): Size;
  /** The current position of the picture in the window, including its pan. */
  corner(): Point;
  /** Whether the left mouse button can pan the picture. The middle button always can. */
  mousePans(): boolean;
  /** Called when a view has settled, not during a gesture. */
  onChange?(view: ZoomView): void;
}

interface Pinch {
  view: ZoomView;
  corner: Point;
  fingers: Point[];
}

const getPoint = ({ clientX, clientY }: ZoomPointerEvent): Point => ({ x: clientX, y: clientY });
const subtract = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });

export type ZoomPan = ReturnType<typeof createZoomPan>;

/**
 * Handles the zoom and pan gestures of a live screen. `down`, `move` and `up` return whether the
 * event is part of a gesture and must not reach the remote screen.
 */
export function createZoomPan({ size, corner, mousePans, onChange }: ZoomPanOptions) {
  const view = createStore(initialZoomView);
  const pointers = new Map<number, { point: Point; isMouse: boolean }>();
  /**
   * "maybe" waits until a press has moved far enough to be a pan. "drain" ignores the remaining
   * fingers after a pinch.
   */
  let mode: 'idle' | 'maybe' | 'pan' | 'pinch' | 'drain' = 'idle';
  let pressedAt: Point = { x: 0, y: 0 };
  let last = pressedAt;
  let pinch: Pinch | null = null;

  const isBusy = () => mode === 'pan' || mode === 'pinch' || mode === 'drain';

  function applyView(next: ZoomView): void {
    view.set(next);
    onChange?.(next);
  }

  /** The position of the picture without its pan. */
  const getOrigin = () => subtract(corner(), view.get());

  function setZoomAt(requested: number, point?: Point): void {
    const zoom = clampZoom(requested);
    if (!isZoomed(zoom)) {
      applyView(initialZoomView);
      return;
    }
    const { width, height } = size();
    const focus = point ? subtract(point, getOrigin()) : { x: width / 2, y: height / 2 };
    applyView(zoomAtPoint(view.get(), zoom, focus, { width, height }));
  }

  function applyPinch({ view: start, corner: origin, fingers }: Pinch, now: Point[]): ZoomView {
    const { width, height } = size();
    const zoom = rubberBandZoom((start.zoom * getPinchDistance(now)) / getPinchDistance(fingers));
    if (zoom < 1) return { zoom, x: (width - width * zoom) / 2, y: (height - height * zoom) / 2 };
    const [from, to] = [getMidpoint(fingers), getMidpoint(now)];
    return clampPan(
      zoomAroundPoint(start, subtract(from, origin), subtract(to, origin), zoom),
      size(),
    );
  }

  const getTouchPoints = () =>
    [...pointers.values()].filter(({ isMouse }) => !isMouse).map(({ point }) => point);

  function endPointer(pointerId: number): boolean {
    const endedMode = mode;
    pointers.delete(pointerId);
    const isLast = pointers.size === 0;
    mode = (endedMode === 'pinch' || endedMode === 'drain') && !isLast ? 'drain' : 'idle';
    if (endedMode === 'pinch') {
      const now = view.get();
      const zoom = clampZoom(now.zoom);
      applyView(zoom <= SNAP_BACK_ZOOM ? initialZoomView : clampPan({ ...now, zoom }, size()));
    }
    if (endedMode === 'pan') applyView(view.get());
    return endedMode === 'pinch' || endedMode === 'drain' || endedMode === 'pan';
  }

  return {
    view,
    isBusy,
    setZoomAt,
    stepIn: () => setZoomAt(nextZoomStep(view.get().zoom, 'in')),
    stepOut: () => setZoomAt(nextZoomStep(view.get().zoom, 'out')),

    reset(): void {
      pointers.clear();
      mode = 'idle';
      applyView(initialZoomView);
    },

    down(event: ZoomPointerEvent): boolean {
      const { pointerId, pointerType, button } = event;
      const isMouse = pointerType === 'mouse';
      pointers.set(pointerId, { point: getPoint(event), isMouse });
      const fingers = getTouchPoints();
      if (fingers.length >= 2) {
        mode = 'pinch';
        pinch = { view: view.get(), corner: getOrigin(), fingers: fingers.slice(0, 2) };
        return true;
      }
      if (mode === 'drain') return true;
      const canPan = isZoomed(view.get().zoom) && (!isMouse || button === 1 || mousePans());
      mode = canPan ? 'maybe' : 'idle';
      pressedAt = getPoint(event);
      last = pressedAt;
      return canPan && isMouse && button === 1;
    },

    move(event: ZoomPointerEvent): boolean {
      const pointer = pointers.get(event.pointerId);
      if (!pointer) return isBusy();
      const point = getPoint(event);
      pointer.point = point;
      if (mode === 'pinch' && pinch) {
        view.set(applyPinch(pinch, getTouchPoints().slice(0, 2)));
        return true;
      }
      if (mode === 'drain') return true;
      const delta = subtract(point, pressedAt);
      if (mode === 'maybe' && Math.hypot(delta.x, delta.y) >= PAN_THRESHOLD_PX) mode = 'pan';
      if (mode === 'pan') view.set(panBy(view.get(), subtract(point, last), size()));
      last = point;
      return mode === 'pan';
    },

    up: ({ pointerId }: Pick<ZoomPointerEvent, 'pointerId'>): boolean => endPointer(pointerId),

    /**
     * Returns whether the wheel has panned the picture. At its edge the page behind it scrolls
     * instead.
     */
    scroll(delta: Point): boolean {
      const before = view.get();
      if (!isZoomed(before.zoom)) return false;
      const next = panBy(before, { x: -delta.x, y: -delta.y }, size());
      if (next.x === before.x && next.y === before.y) return false;
      applyView(next);
      return true;
    },

    /** Call this when the size of the picture has changed. */
    refit(): void {
      const before = view.get();
      if (isInitialView(before) || isBusy()) return;
      const next = clampPan(before, size());
      if (next.x !== before.x || next.y !== before.y) applyView(next);
    },
  };
}
