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
  isWhole,
  isZoomed,
  nextZoomStep,
  panBy,
  rubberBandZoom,
  zoomAtPoint,
} from './zoom';

const WHOLE_AGAIN = 1.04;
const PAN_AFTER = 8;

/** The parts of a pointer event that count. */
export interface Press {
  pointerId: number;
  pointerType: string;
  button: number;
  clientX: number;
  clientY: number;
}

interface Options {
  size(): Size;
  /** Where the picture stands on the page, moved as it is now. */
  corner(): Point;
  /** Whether the left button of a mouse may move the picture; the middle one always does. */
  mousePans(): boolean;
  /** Told of every view that stays. */
  onChange?(view: ZoomView): void;
}

interface Pinch {
  view: ZoomView;
  corner: Point;
  fingers: Point[];
}

const pointOf = ({ clientX, clientY }: Press): Point => ({ x: clientX, y: clientY });
const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });

export type ZoomPan = ReturnType<typeof createZoomPan>;

/**
 * What fingers, mouse and wheel do to the view of a live screen. `down`, `move` and `up` say whether
 * the event belongs to such a gesture and must not reach the remote screen.
 */
export function createZoomPan({ size, corner, mousePans, onChange }: Options) {
  const view = createStore(initialZoomView);
  const pointers = new Map<number, { point: Point; isMouse: boolean }>();
  /** After a pinch the fingers that stay down do nothing. */
  let mode: 'idle' | 'maybe' | 'pan' | 'pinch' | 'drain' = 'idle';
  let pressedAt: Point = { x: 0, y: 0 };
  let last = pressedAt;
  let pinch: Pinch | null = null;

  const isBusy = () => mode === 'pan' || mode === 'pinch' || mode === 'drain';

  function settle(next: ZoomView): void {
    view.set(next);
    onChange?.(next);
  }

  /** Without a moving gesture the picture would stand here. */
  const home = () => minus(corner(), view.get());

  function setZoomAt(wanted: number, place?: Point): void {
    const zoom = clampZoom(wanted);
    if (!isZoomed(zoom)) {
      settle(initialZoomView);
      return;
    }
    const { width, height } = size();
    const focus = place ? minus(place, home()) : { x: width / 2, y: height / 2 };
    settle(zoomAtPoint(view.get(), zoom, focus, { width, height }));
  }

  function spread({ view: start, corner: origin, fingers }: Pinch, now: Point[]): ZoomView {
    const { width, height } = size();
    const zoom = rubberBandZoom((start.zoom * getPinchDistance(now)) / getPinchDistance(fingers));
    if (zoom < 1) return { zoom, x: (width - width * zoom) / 2, y: (height - height * zoom) / 2 };
    const [from, to] = [getMidpoint(fingers), getMidpoint(now)];
    return clampPan(zoomAroundPoint(start, minus(from, origin), minus(to, origin), zoom), size());
  }

  const findFingers = () =>
    [...pointers.values()].filter(({ isMouse }) => !isMouse).map(({ point }) => point);

  function end(pointerId: number): boolean {
    const ended = mode;
    pointers.delete(pointerId);
    const isLast = pointers.size === 0;
    mode = (ended === 'pinch' || ended === 'drain') && !isLast ? 'drain' : 'idle';
    if (ended === 'pinch') {
      const now = view.get();
      const zoom = clampZoom(now.zoom);
      settle(zoom <= WHOLE_AGAIN ? initialZoomView : clampPan({ ...now, zoom }, size()));
    }
    if (ended === 'pan') settle(view.get());
    return ended === 'pinch' || ended === 'drain' || ended === 'pan';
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
      settle(initialZoomView);
    },

    down(press: Press): boolean {
      const { pointerId, pointerType, button } = press;
      const isMouse = pointerType === 'mouse';
      pointers.set(pointerId, { point: pointOf(press), isMouse });
      const fingers = findFingers();
      if (fingers.length >= 2) {
        mode = 'pinch';
        pinch = { view: view.get(), corner: home(), fingers: fingers.slice(0, 2) };
        return true;
      }
      if (mode === 'drain') return true;
      const canPan = isZoomed(view.get().zoom) && (!isMouse || button === 1 || mousePans());
      mode = canPan ? 'maybe' : 'idle';
      pressedAt = pointOf(press);
      last = pressedAt;
      return canPan && isMouse && button === 1;
    },

    move(press: Press): boolean {
      const known = pointers.get(press.pointerId);
      if (!known) return isBusy();
      const point = pointOf(press);
      known.point = point;
      if (mode === 'pinch' && pinch) {
        view.set(spread(pinch, findFingers().slice(0, 2)));
        return true;
      }
      if (mode === 'drain') return true;
      const way = minus(point, pressedAt);
      if (mode === 'maybe' && Math.hypot(way.x, way.y) >= PAN_AFTER) mode = 'pan';
      if (mode === 'pan') view.set(panBy(view.get(), minus(point, last), size()));
      last = point;
      return mode === 'pan';
    },

    up: ({ pointerId }: Pick<Press, 'pointerId'>): boolean => end(pointerId),

    /** Whether the wheel has moved the picture; at its edge the page behind scrolls on. */
    scroll(way: Point): boolean {
      const before = view.get();
      if (!isZoomed(before.zoom)) return false;
      const next = panBy(before, { x: -way.x, y: -way.y }, size());
      if (next.x === before.x && next.y === before.y) return false;
      settle(next);
      return true;
    },

    /** The picture has another size now. */
    refit(): void {
      const before = view.get();
      if (isWhole(before) || isBusy()) return;
      const next = clampPan(before, size());
      if (next.x !== before.x || next.y !== before.y) settle(next);
    },
  };
}
