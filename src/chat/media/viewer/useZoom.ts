import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { initialZoomView, type Point, type ZoomView } from '../../../shell/kit/zoomView';
import { applyGesture, fitView, wheelZoom } from './zoom';

const KEY_STEP = 60;
const arrowOffsets: Record<string, Point> = {
  ArrowLeft: { x: KEY_STEP, y: 0 },
  ArrowRight: { x: -KEY_STEP, y: 0 },
  ArrowUp: { x: 0, y: KEY_STEP },
  ArrowDown: { x: 0, y: -KEY_STEP },
};

interface Gesture {
  view: ZoomView;
  startPoints: Map<number, Point>;
  currentPoints: Map<number, Point>;
}

/**
 * Zoom and position of an image in its frame, with the handlers for wheel, pointer and keyboard.
 */
export function useZoom(
  frame: RefObject<HTMLDivElement | null>,
  picture: RefObject<HTMLImageElement | null>,
) {
  const [view, setView] = useState(initialZoomView);
  const [isDragged, setIsDragged] = useState(false);
  const gesture = useRef<Gesture>({ view, startPoints: new Map(), currentPoints: new Map() });
  const hasMoved = useRef(false);

  function updateView(requestedView: ZoomView) {
    const box = frame.current;
    const image = picture.current;
    if (!box || !image) return;
    setView(
      fitView(requestedView, {
        frame: { width: box.clientWidth, height: box.clientHeight },
        picture: { width: image.offsetWidth, height: image.offsetHeight },
      }),
    );
  }

  const handleWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    updateView({ ...view, zoom: wheelZoom(view.zoom, event.deltaY) });
  });
  useEffect(() => {
    const box = frame.current;
    const onWheel = (event: WheelEvent) => handleWheel(event);
    // React's wheel listener is passive and could not stop the page from scrolling.
    box?.addEventListener('wheel', onWheel, { passive: false });
    return () => box?.removeEventListener('wheel', onWheel);
  }, [frame]);

  function getPoint({ clientX, clientY, currentTarget }: PointerEvent): Point {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
  }

  function handlePointerDown(event: PointerEvent) {
    if (event.button !== 0) return;
    const { currentPoints } = gesture.current;
    if (currentPoints.size === 0) hasMoved.current = false;
    currentPoints.set(event.pointerId, getPoint(event));
    gesture.current = { view, startPoints: new Map(currentPoints), currentPoints };
    if (view.zoom === 1 && currentPoints.size === 1) return;
    event.currentTarget.setPointerCapture?.(event.pointerId);
    setIsDragged(true);
  }

  function handlePointerMove(event: PointerEvent) {
    const { view: start, startPoints, currentPoints } = gesture.current;
    const first = startPoints.get(event.pointerId);
    if (!first) return;
    const point = getPoint(event);
    currentPoints.set(event.pointerId, point);
    if (Math.hypot(point.x - first.x, point.y - first.y) > 4) hasMoved.current = true;
    if (isDragged)
      updateView(applyGesture(start, [...startPoints.values()], [...currentPoints.values()]));
  }

  function handlePointerUp(event: PointerEvent) {
    const { currentPoints } = gesture.current;
    if (!currentPoints.delete(event.pointerId)) return;
    gesture.current = { view, startPoints: new Map(currentPoints), currentPoints };
    if (currentPoints.size === 0) setIsDragged(false);
  }

  return {
    view,
    isDragged,
    setZoom: (zoom: number) => updateView({ ...view, zoom }),
    /** Returns true if the last pointer action was a drag, so that its click is ignored. */
    wasDragged: () => hasMoved.current,
    moveByKey: ({ key }: KeyboardEvent) => {
      const travel = arrowOffsets[key];
      if (travel) updateView({ ...view, x: view.x + travel.x, y: view.y + travel.y });
    },
    handlers: {
      onPointerDown: handlePointerDown,
      onPointerMove: handlePointerMove,
      onPointerUp: handlePointerUp,
      onPointerCancel: handlePointerUp,
      onPointerLeave: handlePointerUp,
      // A press on the image must not move the focus from the buttons to the image. The arrow
      // keys move a zoomed image if it has the focus, and otherwise show the next or previous
      // one.
      onMouseDown: (event: MouseEvent) => event.preventDefault(),
      onDoubleClick: () => updateView({ ...view, zoom: view.zoom > 1 ? 1 : 2 }),
    },
  };
}
