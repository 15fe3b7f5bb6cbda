import type { Point } from '../../shell/kit/zoomView';
import { clampZoom, fitScale, focalScroll, isZoomed, rubberBandZoom } from '../zoom/zoom';
import { getVncElements, getVncPicture, type VncClient } from './vncClient';

const getClientSize = ({ clientWidth: width, clientHeight: height }: HTMLElement) => ({
  width,
  height,
});

/** Zooms the screen around a point of the page, or around its center. Returns the applied zoom. */
export function applyVncZoom(
  client: VncClient,
  requested: number,
  focus?: Point,
  isPinching = false,
): number {
  const zoom = isPinching ? rubberBandZoom(requested) : clampZoom(requested);
  const picture = getVncPicture(client);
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
  const box = getClientSize(screen);
  const x = focus ? focus.x - corner.left : box.width / 2;
  const y = focus ? focus.y - corner.top : box.height / 2;
  const before = canvas.getBoundingClientRect();
  const scale = fitScale(box, size) * zoom;
  if (client.scaleViewport) client.scaleViewport = false;
  display.scale = scale;
  // noVNC would otherwise treat the scroll bars as a resize, and scale the screen to fit again.
  client._saveExpectedClientSize?.();
  screen.scrollTo(
    focalScroll(x, before.left - corner.left, before.width, size.width * scale),
    focalScroll(y, before.top - corner.top, before.height, size.height * scale),
  );
  return zoom;
}

interface Gesture extends Point {
  kind: string;
  /** The distance between the fingers. */
  spread: number;
}

function parseGesture(event: Event): Gesture | null {
  const { detail } = event as CustomEvent;
  if (!detail) return null;
  const spread = Math.max(1, Math.hypot(detail.magnitudeX ?? 0, detail.magnitudeY ?? 0));
  return { kind: detail.type, x: detail.clientX, y: detail.clientY, spread };
}

const consumeEvent = (event: Event) => {
  event.stopImmediatePropagation();
  event.preventDefault();
};

/**
 * Handles pinch gestures, drags of the zoomed screen and Ctrl+wheel. All other events go to the
 * desktop.
 */
export function attachVncZoom(
  client: VncClient,
  element: HTMLElement,
  onZoom: (zoom: number) => void,
) {
  let zoom = 1;
  let pinch: { zoom: number; spread: number } | null = null;
  let last: Point | null = null;
  let frame = 0;
  /** The scroll position before a resize. */
  let scrollPosition: Point | null = null;
  const listenersController = new AbortController();
  const listenerOptions = { capture: true, signal: listenersController.signal };

  function set(requested: number, focus?: Point, isPinching = false): void {
    scrollPosition = null;
    zoom = applyVncZoom(client, requested, focus, isPinching);
    onZoom(zoom);
  }

  function panBy(delta: Point): void {
    getVncPicture(client)?.screen.scrollBy(-delta.x, -delta.y);
  }

  function onGesture(event: Event): void {
    const gesture = parseGesture(event);
    if (!gesture) {
      // Keeps Safari from zooming the page.
      if (event.type === 'gesturechange') event.preventDefault();
      return;
    }
    const isEnd = event.type === 'gestureend';
    if (gesture.kind === 'pinch') {
      consumeEvent(event);
      if (isEnd) set(zoom);
      else if (event.type === 'gesturestart' || !pinch) pinch = { zoom, spread: gesture.spread };
      else set((pinch.zoom * gesture.spread) / pinch.spread, gesture, true);
      if (isEnd) pinch = null;
    } else if (gesture.kind === 'drag' && isZoomed(zoom)) {
      consumeEvent(event);
      if (last && event.type !== 'gesturestart') {
        panBy({ x: gesture.x - last.x, y: gesture.y - last.y });
      }
      last = isEnd ? null : gesture;
    }
  }

  for (const name of ['gesturestart', 'gesturemove', 'gestureend', 'gesturechange']) {
    element.addEventListener(name, onGesture, listenerOptions);
  }
  element.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey && !event.metaKey) return;
      consumeEvent(event);
      set(zoom * Math.exp(-event.deltaY * 0.002), { x: event.clientX, y: event.clientY });
    },
    { ...listenerOptions, passive: false },
  );

  /**
   * noVNC scales the screen to fit when its element is resized. This restores the zoom and the
   * scroll position.
   */
  function restoreZoom(): void {
    const before = scrollPosition;
    scrollPosition = null;
    const picture = getVncPicture(client);
    if (!picture || !before || !isZoomed(zoom)) return;
    const { screen, display, size } = picture;
    if (Math.abs(display.scale - fitScale(getClientSize(screen), size) * zoom) <= 0.001) return;
    set(zoom);
    screen.scrollTo(before.x, before.y);
  }
  // Observes the screen and the canvas, because scroll bars shrink the screen, and a desktop can
  // change its own resolution.
  const sizes = new ResizeObserver(() => {
    const screen = getVncPicture(client)?.screen;
    scrollPosition ??= screen ? { x: screen.scrollLeft, y: screen.scrollTop } : null;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(restoreZoom);
    });
  });
  for (const part of getVncElements(client)) sizes.observe(part);

  return {
    set,
    get: () => zoom,
    reset: () => set(1),
    detach(): void {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      listenersController.abort();
    },
  };
}
