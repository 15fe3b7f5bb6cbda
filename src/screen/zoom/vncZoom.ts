import type { Point, Size } from '../../shell/kit/zoomView';
import { clampZoom, fitScale, focalScroll, isZoomed, rubberBandZoom } from './zoom';

/** What the zoom needs of the client that draws a remote desktop. */
export interface RemoteDesktop {
  /** What scrolls around the canvas. */
  screen: HTMLElement | null;
  canvas: HTMLElement | null;
  /** The size of the desktop itself; null before its first picture. */
  size: Size | null;
  isClipped: boolean;
  isFitted: boolean;
  /** How large the canvas draws a pixel of the desktop. */
  scale: number;
}

const wholeScale = (screen: HTMLElement, size: Size) =>
  fitScale({ width: screen.clientWidth, height: screen.clientHeight }, size);

/** Enlarges the desktop around a place of the window, and gives the zoom that it has now. */
export function applyVncZoom(
  desktop: RemoteDesktop,
  wanted: number,
  place?: Point,
  isStretching = false,
): number {
  const zoom = isStretching ? rubberBandZoom(wanted) : clampZoom(wanted);
  const { screen, canvas, size } = desktop;
  if (!screen || !size || !(size.width > 0 && size.height > 0)) return zoom;
  screen.dataset.seq61Zoom = String(Math.round(zoom * 100) / 100);
  if (!isZoomed(zoom)) {
    if (desktop.isClipped) desktop.isClipped = false;
    if (!desktop.isFitted) desktop.isFitted = true;
    screen.scrollTo(0, 0);
    return 1;
  }
  const view = screen.getBoundingClientRect();
  const focus = place
    ? { x: place.x - view.left, y: place.y - view.top }
    : { x: screen.clientWidth / 2, y: screen.clientHeight / 2 };
  const before = canvas?.getBoundingClientRect();
  const scale = wholeScale(screen, size) * zoom;
  desktop.isClipped = false;
  desktop.isFitted = false;
  desktop.scale = scale;
  if (before) {
    const { left, top, width, height } = before;
    screen.scrollTo(
      focalScroll(focus.x, left - view.left, width, size.width * scale),
      focalScroll(focus.y, top - view.top, height, size.height * scale),
    );
  }
  return zoom;
}

interface Gesture {
  type: string;
  clientX: number;
  clientY: number;
  magnitudeX: number;
  magnitudeY: number;
}

/** Lets fingers and the wheel enlarge and move the desktop; all else reaches the remote side. */
export function attachVncZoom(
  desktop: RemoteDesktop,
  element: HTMLElement,
  onZoom: (zoom: number) => void,
) {
  let zoom = 1;
  let pinch: { zoom: number; spread: number } | null = null;
  let finger: Point | null = null;
  let frame = 0;

  function set(wanted: number, place?: Point, isStretching = false): void {
    zoom = applyVncZoom(desktop, wanted, place, isStretching);
    onZoom(zoom);
  }

  /** The picture follows the finger. */
  const panBy = (x: number, y: number) => desktop.screen?.scrollBy(-x, -y);

  function takePinch(phase: string, { magnitudeX, magnitudeY, ...at }: Gesture): void {
    const spread = Math.max(1, Math.hypot(magnitudeX, magnitudeY));
    if (phase === 'gestureend') {
      pinch = null;
      set(zoom);
      return;
    }
    if (phase === 'gesturestart' || !pinch) pinch = { zoom, spread };
    const place = { x: at.clientX, y: at.clientY };
    if (phase === 'gesturemove') set((pinch.zoom * spread) / pinch.spread, place, true);
  }

  function takeGesture(event: Event): void {
    const { detail } = event as CustomEvent<Gesture | undefined>;
    if (!detail?.type) {
      // Safari's own gesture would enlarge the page.
      if (event.type === 'gesturechange') event.preventDefault();
      return;
    }
    const isDrag = detail.type === 'onedrag' && isZoomed(zoom);
    if (detail.type !== 'pinch' && !isDrag) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!isDrag) {
      takePinch(event.type, detail);
      return;
    }
    const now = { x: detail.clientX, y: detail.clientY };
    if (finger && event.type !== 'gesturestart') panBy(now.x - finger.x, now.y - finger.y);
    finger = event.type === 'gestureend' ? null : now;
  }

  function turnWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    set(zoom * Math.exp(-event.deltaY * 0.002), { x: event.clientX, y: event.clientY });
  }

  /** After a change of size the client fits the desktop anew, which ends the zoom. */
  function refit(): void {
    const { screen, size, scale } = desktop;
    if (!isZoomed(zoom) || !screen || !size) return;
    if (Math.abs(scale - wholeScale(screen, size) * zoom) <= 0.001) return;
    const { scrollLeft, scrollTop } = screen;
    set(zoom);
    screen.scrollTo(scrollLeft, scrollTop);
  }

  const end = new AbortController();
  const early = { capture: true, passive: false, signal: end.signal };
  for (const name of ['gesturestart', 'gesturemove', 'gestureend', 'gesturechange']) {
    element.addEventListener(name, takeGesture, early);
  }
  element.addEventListener('wheel', turnWheel, early);
  const sizes = new ResizeObserver(() => {
    cancelAnimationFrame(frame);
    // The client itself needs the first frame.
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(refit);
    });
  });
  for (const part of [desktop.screen, desktop.canvas]) if (part) sizes.observe(part);

  return {
    set,
    panBy,
    get: () => zoom,
    reset: () => set(1),
    detach(): void {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      end.abort();
    },
  };
}
