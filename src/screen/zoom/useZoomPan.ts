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
import { createZoomPan, type Press, type ZoomPan } from './zoomPan';

const LINE = 16;

interface ZoomOptions {
  /** What is enlarged. It may come and go. */
  picture: RefObject<HTMLElement | null>;
  /** What hears the pointer and the wheel. It stays. */
  stage: RefObject<HTMLElement | null>;
  mousePans: () => boolean;
  onChange?: (view: ZoomView) => void;
  /** There is nothing to enlarge. */
  isOff?: boolean;
}

/** What the wheel does over a live screen. */
function turnWheel(pan: ZoomPan, event: WheelEvent): boolean {
  const { clientX, clientY } = event;
  // Firefox counts in pixels for those who read the way before its unit.
  const [x, y] = [event.deltaX, event.deltaY];
  const isInLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE;
  if (event.ctrlKey || event.metaKey) {
    const factor = Math.exp(-y * (isInLines ? 0.05 : 0.0025));
    pan.setZoomAt(pan.view.get().zoom * factor, { x: clientX, y: clientY });
    return true;
  }
  const unit = isInLines ? LINE : 1;
  return pan.scroll({ x: x * unit, y: y * unit });
}

const preventDefault = (event: Event) => event.preventDefault();

/**
 * Enlarges and moves a live screen by finger, mouse, wheel and button. The owner hands the stage's
 * pointer events to `down`, `move` and `up` first, and keeps from the remote screen what they claim.
 */
export function useZoomPan(options: ZoomOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const { stage, isOff = false } = options;

  const [pan] = useState(() => {
    const measured = () => latest.current.picture.current ?? latest.current.stage.current;
    return createZoomPan({
      size: () => elementSize(measured()),
      corner() {
        const box = measured()?.getBoundingClientRect();
        return { x: box?.left ?? 0, y: box?.top ?? 0 };
      },
      mousePans: () => latest.current.mousePans(),
      onChange: (view) => latest.current.onChange?.(view),
    });
  });
  const view = useStore(pan.view, (now) => now);

  const onWheel = useEffectEvent((event: WheelEvent) => {
    if (isOff || !turnWheel(pan, event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  });
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    const end = new AbortController();
    const { signal } = end;
    // React listens passively, and then the page would scroll.
    element.addEventListener('wheel', (event) => onWheel(event), { passive: false, signal });
    // Safari would enlarge the whole page.
    element.addEventListener('gesturestart', preventDefault, { signal });
    element.addEventListener('gesturechange', preventDefault, { signal });
    const sizes = new ResizeObserver(pan.refit);
    sizes.observe(element);
    return () => {
      end.abort();
      sizes.disconnect();
    };
  }, [stage, pan]);

  return {
    ...pan,
    zoom: view.zoom,
    isZoomed: isZoomed(view.zoom),
    /** For the picture. */
    style: { transform: zoomTransform(view), transformOrigin: '0 0' },
    down: (event: Press) => !isOff && pan.down(event),
    move: (event: Press) => !isOff && pan.move(event),
    up: (event: Press) => !isOff && pan.up(event),
    cancel: (event: Press) => void pan.up(event),
  };
}

export type Zoom = ReturnType<typeof useZoomPan>;
