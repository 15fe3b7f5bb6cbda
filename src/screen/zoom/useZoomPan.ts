import {
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from '../../shell/kit/useStore';
import type { ZoomView } from '../../shell/kit/zoomView';
import { elementSize, isZoomed, zoomTransform } from './zoom';
import { createZoomPan, type ZoomPan, type ZoomPointerEvent } from './zoomPan';

const LINE_HEIGHT = 16;

interface UseZoomPanOptions {
  /** The zoomed element. It may unmount and mount again. */
  picture: RefObject<HTMLElement | null>;
  /** The element that receives pointer and wheel events. It stays mounted. */
  stage: RefObject<HTMLElement | null>;
  mousePans: () => boolean;
  onChange?: (view: ZoomView) => void;
  /** Disables zooming. */
  isOff?: boolean;
}

/** Zooms or scrolls the view. Returns whether the event was used. */
function handleWheel(pan: ZoomPan, event: WheelEvent): boolean {
  const { clientX, clientY } = event;
  // Firefox reports deltas in pixels if they are read before `deltaMode`.
  const [x, y] = [event.deltaX, event.deltaY];
  const isInLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE;
  if (event.ctrlKey || event.metaKey) {
    const factor = Math.exp(-y * (isInLines ? 0.05 : 0.0025));
    pan.setZoomAt(pan.view.get().zoom * factor, { x: clientX, y: clientY });
    return true;
  }
  const unit = isInLines ? LINE_HEIGHT : 1;
  return pan.scroll({ x: x * unit, y: y * unit });
}

const preventDefault = (event: Event) => event.preventDefault();

/**
 * Zooms and pans a live screen by touch, mouse, wheel and buttons. The component passes pointer
 * events to `down`, `move` and `up` first. If they return true, the event must not reach the
 * remote screen.
 */
export function useZoomPan(options: UseZoomPanOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const { stage, isOff = false } = options;

  const [pan] = useState(() => {
    const getMeasuredElement = () => latest.current.picture.current ?? latest.current.stage.current;
    return createZoomPan({
      size: () => elementSize(getMeasuredElement()),
      corner() {
        const box = getMeasuredElement()?.getBoundingClientRect();
        return { x: box?.left ?? 0, y: box?.top ?? 0 };
      },
      mousePans: () => latest.current.mousePans(),
      onChange: (view) => latest.current.onChange?.(view),
    });
  });
  const view = useStore(pan.view, (now) => now);

  const onWheel = useEffectEvent((event: WheelEvent) => {
    if (isOff || !handleWheel(pan, event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  });
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    const listenersController = new AbortController();
    const { signal } = listenersController;
    // React registers wheel listeners as passive, so `preventDefault` could not keep the page
    // from scrolling.
    element.addEventListener('wheel', (event) => onWheel(event), { passive: false, signal });
    // Keeps Safari from zooming the page.
    element.addEventListener('gesturestart', preventDefault, { signal });
    element.addEventListener('gesturechange', preventDefault, { signal });
    const sizes = new ResizeObserver(pan.refit);
    sizes.observe(element);
    return () => {
      listenersController.abort();
      sizes.disconnect();
    };
  }, [stage, pan]);

  return {
    ...pan,
    zoom: view.zoom,
    isZoomed: isZoomed(view.zoom),
    /** The style of the zoomed element. */
    style: { transform: zoomTransform(view), transformOrigin: '0 0' },
    down: (event: ZoomPointerEvent) => !isOff && pan.down(event),
    move: (event: ZoomPointerEvent) => !isOff && pan.move(event),
    up: (event: ZoomPointerEvent) => !isOff && pan.up(event),
    cancel: (event: ZoomPointerEvent) => void pan.up(event),
  };
}

export type Zoom = ReturnType<typeof useZoomPan>;
