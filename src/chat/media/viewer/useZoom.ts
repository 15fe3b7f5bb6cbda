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
import { fitView, followFingers, wheelZoom } from './zoom';

const keyTravel = 60;
const arrows: Record<string, Point> = {
  ArrowLeft: { x: keyTravel, y: 0 },
  ArrowRight: { x: -keyTravel, y: 0 },
  ArrowUp: { x: 0, y: keyTravel },
  ArrowDown: { x: 0, y: -keyTravel },
};

interface Gesture {
  view: ZoomView;
  from: Map<number, Point>;
  to: Map<number, Point>;
}

/** The view of a picture in its frame, and the ways to change it by wheel, finger and key. */
export function useZoom(
  frame: RefObject<HTMLDivElement | null>,
  picture: RefObject<HTMLImageElement | null>,
) {
  const [view, setView] = useState(initialZoomView);
  const [isDragged, setIsDragged] = useState(false);
  const gesture = useRef<Gesture>({ view, from: new Map(), to: new Map() });
  const hasMoved = useRef(false);

  function show(wanted: ZoomView) {
    const box = frame.current;
    const image = picture.current;
    if (!box || !image) return;
    setView(
      fitView(wanted, {
        frame: { width: box.clientWidth, height: box.clientHeight },
        picture: { width: image.offsetWidth, height: image.offsetHeight },
      }),
    );
  }

  const turnWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    show({ ...view, zoom: wheelZoom(view.zoom, event.deltaY) });
  });
  useEffect(() => {
    const box = frame.current;
    const onWheel = (event: WheelEvent) => turnWheel(event);
    // React listens passively, and then the page would scroll.
    box?.addEventListener('wheel', onWheel, { passive: false });
    return () => box?.removeEventListener('wheel', onWheel);
  }, [frame]);

  function pointOf({ clientX, clientY, currentTarget }: PointerEvent): Point {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    const { to } = gesture.current;
    if (to.size === 0) hasMoved.current = false;
    to.set(event.pointerId, pointOf(event));
    gesture.current = { view, from: new Map(to), to };
    if (view.zoom === 1 && to.size === 1) return;
    event.currentTarget.setPointerCapture?.(event.pointerId);
    setIsDragged(true);
  }

  function move(event: PointerEvent) {
    const { view: start, from, to } = gesture.current;
    const first = from.get(event.pointerId);
    if (!first) return;
    const point = pointOf(event);
    to.set(event.pointerId, point);
    if (Math.hypot(point.x - first.x, point.y - first.y) > 4) hasMoved.current = true;
    if (isDragged) show(followFingers(start, [...from.values()], [...to.values()]));
  }

  function release(event: PointerEvent) {
    const { to } = gesture.current;
    if (!to.delete(event.pointerId)) return;
    gesture.current = { view, from: new Map(to), to };
    if (to.size === 0) setIsDragged(false);
  }

  return {
    view,
    isDragged,
    setZoom: (zoom: number) => show({ ...view, zoom }),
    /** Whether a click is the end of a movement. */
    isAfterMove: () => hasMoved.current,
    moveByKey: ({ key }: KeyboardEvent) => {
      const travel = arrows[key];
      if (travel) show({ ...view, x: view.x + travel.x, y: view.y + travel.y });
    },
    handlers: {
      onPointerDown: press,
      onPointerMove: move,
      onPointerUp: release,
      onPointerCancel: release,
      onPointerLeave: release,
      // The focus stays with the buttons, and with it the meaning of the arrow keys.
      onMouseDown: (event: MouseEvent) => event.preventDefault(),
      onDoubleClick: () => show({ ...view, zoom: view.zoom > 1 ? 1 : 2 }),
    },
  };
}
