import type { Point } from '../../shell/kit/zoomView';
import { clampZoom, fitScale, focalScroll, isZoomed, rubberBandZoom } from '../zoom/zoom';
import { partsOf, pictureOf, type VncClient } from './vncClient';

const boxOf = ({ clientWidth: width, clientHeight: height }: HTMLElement) => ({ width, height });

/** Enlarges the screen around a point of the page, or its middle. Gives the zoom that came of it. */
export function applyVncZoom(
  client: VncClient,
  wanted: number,
  focus?: Point,
  isStretching = false,
): number {
  const zoom = isStretching ? rubberBandZoom(wanted) : clampZoom(wanted);
  const picture = pictureOf(client);
  if (!picture) return zoom;
  const { screen, canvas, display, size } = picture;
  screen.dataset.seq61Zoom = zoom.toFixed(2);
  if (client.clipViewport) client.clipViewport = false;
  if (!isZoomed(zoom)) {
    if (!client.scaleViewport) client.scaleViewport = true;
    screen.scrollTo(0, 0);
    return 1;
  }
  const corner = screen.getBoundingClientRect();
  const box = boxOf(screen);
  const x = focus ? focus.x - corner.left : box.width / 2;
  const y = focus ? focus.y - corner.top : box.height / 2;
  const before = canvas.getBoundingClientRect();
  const scale = fitScale(box, size) * zoom;
  if (client.scaleViewport) client.scaleViewport = false;
  display.scale = scale;
  // It would take the scroll bars for another place, and fit the screen anew.
  client._saveExpectedClientSize?.();
  screen.scrollTo(
    focalScroll(x, before.left - corner.left, before.width, size.width * scale),
    focalScroll(y, before.top - corner.top, before.height, size.height * scale),
  );
  return zoom;
}

interface Gesture extends Point {
  kind: string;
  /** How far apart the fingers are. */
  spread: number;
}

function readGesture(event: Event): Gesture | null {
  const { detail } = event as CustomEvent;
  if (!detail) return null;
  const spread = Math.max(1, Math.hypot(detail.magnitudeX ?? 0, detail.magnitudeY ?? 0));
  return { kind: detail.type, x: detail.clientX, y: detail.clientY, spread };
}

const claim = (event: Event) => {
  event.stopImmediatePropagation();
  event.preventDefault();
};

/** Pinches, drags of the enlarged screen and the wheel with Ctrl; all else reaches the desktop. */
export function attachVncZoom(
  client: VncClient,
  element: HTMLElement,
  onZoom: (zoom: number) => void,
) {
  let zoom = 1;
  let pinch: { zoom: number; spread: number } | null = null;
  let last: Point | null = null;
  let frame = 0;
  /** How far the screen was scrolled before it changed its size. */
  let place: Point | null = null;
  const end = new AbortController();
  const early = { capture: true, signal: end.signal };

  function set(wanted: number, focus?: Point, isStretching = false): void {
    place = null;
    zoom = applyVncZoom(client, wanted, focus, isStretching);
    onZoom(zoom);
  }

  function panBy(way: Point): void {
    pictureOf(client)?.screen.scrollBy(-way.x, -way.y);
  }

  function onGesture(event: Event): void {
    const gesture = readGesture(event);
    if (!gesture) {
      // Safari would enlarge the whole page.
      if (event.type === 'gesturechange') event.preventDefault();
      return;
    }
    const isEnd = event.type === 'gestureend';
    if (gesture.kind === 'pinch') {
      claim(event);
      if (isEnd) set(zoom);
      else if (event.type === 'gesturestart' || !pinch) pinch = { zoom, spread: gesture.spread };
      else set((pinch.zoom * gesture.spread) / pinch.spread, gesture, true);
      if (isEnd) pinch = null;
    } else if (gesture.kind === 'drag' && isZoomed(zoom)) {
      claim(event);
      if (last && event.type !== 'gesturestart') {
        panBy({ x: gesture.x - last.x, y: gesture.y - last.y });
      }
      last = isEnd ? null : gesture;
    }
  }

  for (const name of ['gesturestart', 'gesturemove', 'gestureend', 'gesturechange']) {
    element.addEventListener(name, onGesture, early);
  }
  element.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey && !event.metaKey) return;
      claim(event);
      set(zoom * Math.exp(-event.deltaY * 0.002), { x: event.clientX, y: event.clientY });
    },
    { ...early, passive: false },
  );

  /** The client fits the screen anew by itself when its place changes, and forgets the zoom. */
  function refit(): void {
    const before = place;
    place = null;
    const picture = pictureOf(client);
    if (!picture || !before || !isZoomed(zoom)) return;
    const { screen, display, size } = picture;
    if (Math.abs(display.scale - fitScale(boxOf(screen), size) * zoom) <= 0.001) return;
    set(zoom);
    screen.scrollTo(before.x, before.y);
  }
  // Scroll bars alone make the screen smaller, and a desktop can change its own size.
  const sizes = new ResizeObserver(() => {
    const screen = pictureOf(client)?.screen;
    place ??= screen ? { x: screen.scrollLeft, y: screen.scrollTop } : null;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(refit);
    });
  });
  for (const part of partsOf(client)) sizes.observe(part);

  return {
    set,
    get: () => zoom,
    reset: () => set(1),
    detach(): void {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      end.abort();
    },
  };
}
