// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { VncClient } from './vncClient';
import { applyVncZoom, attachVncZoom } from './vncZoom';

// `vncClient` imports noVNC when it loads. An empty class is enough, because the tests build their
// own client object.
vi.mock('@novnc/novnc', () => ({ default: class {} }));

const display = { scale: 0.25 };
let screen: HTMLElement;
let client: VncClient;
let zooms: number[];
let handle: ReturnType<typeof attachVncZoom>;
const reached = vi.fn();
/**
 * Animation frame callbacks wait here until a test runs them.
 */
const frames: (() => void)[] = [];
/**
 * Replaced by the callback of the observer that `attachVncZoom` creates, so a test can report a
 * resize by hand.
 */
let resize = () => {};
const observed: Element[] = [];

/**
 * A desktop of 1600 × 800 pixels in a screen element of 400 × 400 in the top left corner of the
 * window.
 */
beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(notice: () => void) {
        resize = notice;
      }
      observe(element: Element) {
        observed.push(element);
      }
      disconnect() {}
    },
  );
  // `push` returns the new length, which serves as the frame id. Cancelling ignores the id and
  // empties the whole queue.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run));
  vi.stubGlobal('cancelAnimationFrame', () => frames.splice(0));
  screen = document.createElement('div');
  const canvas = document.createElement('canvas');
  screen.append(canvas);
  document.body.append(screen);
  // jsdom has no layout and would report 0. With 400 × 400 the desktop fits at 400 / 1600 = 0.25.
  Object.defineProperties(screen, { clientWidth: { value: 400 }, clientHeight: { value: 400 } });
  screen.scrollTo = ((x: number, y: number) =>
    Object.assign(screen, { scrollLeft: x, scrollTop: y })) as never;
  screen.scrollBy = ((x: number, y: number) =>
    screen.scrollTo(screen.scrollLeft + x, screen.scrollTop + y)) as never;
  screen.getBoundingClientRect = () => new DOMRect(0, 0, 400, 400);
  display.scale = 0.25;
  const size = { _fbWidth: 1600, _fbHeight: 800 };
  const parts = { _screen: screen, _canvas: canvas, _display: display };
  client = { ...parts, ...size, clipViewport: false, scaleViewport: true } as VncClient;
  // Follows the current scale: at 0.25 the canvas is 400 × 200 and starts at y = (400 - 200) / 2 =
  // 100; at 0.5 it is 800 × 400 and starts at 0.
  canvas.getBoundingClientRect = () => {
    const [width, height] = [1600 * display.scale, 800 * display.scale];
    return new DOMRect(-screen.scrollLeft, Math.max(0, (400 - height) / 2), width, height);
  };
  observed.length = 0;
  reached.mockClear();
  // The zoom code listens on the parent in the capture phase, so this listener sees only the
  // gestures that it lets through.
  canvas.addEventListener('gesturemove', reached);
  zooms = [];
  handle = attachVncZoom(client, screen, (zoom) => zooms.push(zoom));
});
afterEach(() => {
  // Also empties the frame queue, so no callback runs in the next test.
  handle.detach();
  document.body.replaceChildren();
});

const gesture = (phase: string, type: string, detail: object) =>
  client._canvas?.dispatchEvent(
    new CustomEvent(`gesture${phase}`, {
      cancelable: true,
      detail: { type, clientX: 200, clientY: 200, magnitudeX: 0, magnitudeY: 0, ...detail },
    }),
  );

it('does not zoom before the first frame of the desktop', () => {
  // A width of 0 makes `getVncPicture` return null: the request is still clamped from 9 to 4, but
  // the client stays untouched.
  Object.assign(client, { _fbWidth: 0 });
  expect(applyVncZoom(client, 9)).toBe(4);
  expect(client).toMatchObject({ scaleViewport: true, _display: { scale: 0.25 } });
});

it('zooms around a pinch, and returns to the maximum zoom when the fingers lift', () => {
  gesture('start', 'pinch', { magnitudeX: 30, magnitudeY: 40 });
  // The spread grows from hypot(30, 40) = 50 to hypot(60, 80) = 100, so the zoom is 2 and the
  // scale 0.25 × 2 = 0.5. The point at x = 200 moves to 400 on the wider canvas, hence a scroll of
  // 200.
  gesture('move', 'pinch', { magnitudeX: 60, magnitudeY: 80 });
  expect(client).toMatchObject({ scaleViewport: false, _display: { scale: 0.5 } });
  expect(screen.scrollLeft).toBe(200);
  // 300 / 50 asks for zoom 6. During a pinch the rubber band allows 4.5, and the end event clamps
  // that to 4.
  gesture('move', 'pinch', { magnitudeX: 300 });
  expect(zooms.at(-1)).toBe(4.5);
  gesture('end', 'pinch', { magnitudeX: 300 });
  expect(zooms.at(-1)).toBe(4);
  expect(reached).not.toHaveBeenCalled();
  handle.reset();
  expect(client.scaleViewport).toBe(true);
  expect(screen.scrollLeft).toBe(0);
});

it('sends a drag to the remote desktop at normal zoom, and scrolls when zoomed in', () => {
  gesture('start', 'drag', {});
  gesture('move', 'drag', { clientX: 180 });
  expect(reached).toHaveBeenCalledOnce();
  handle.set(2);
  gesture('start', 'drag', {});
  // Zoom 2 around the center starts at scroll 200; moving the finger 20 to the left adds 20.
  gesture('move', 'drag', { clientX: 180 });
  expect(reached).toHaveBeenCalledOnce();
  expect(screen.scrollLeft).toBe(220);
  // Only `pinch` and `drag` are handled, so a two-finger drag passes even when zoomed in.
  gesture('move', 'twodrag', {});
  expect(reached).toHaveBeenCalledTimes(2);
});

it('keeps the zoom when the VNC client rescales the desktop', () => {
  expect(observed).toEqual([screen, client._canvas]);
  handle.set(2);
  // Saves scroll position 200 before the lines below imitate the rescale. The restore waits two
  // frames, and the first callback queues the second, so the loop runs until the queue is empty.
  resize();
  // The smaller canvas fits, so there is nothing to scroll.
  display.scale = 0.25;
  screen.scrollTo(0, 0);
  while (frames.length > 0) frames.shift()?.();
  expect(display.scale).toBe(0.5);
  expect(screen.scrollLeft).toBe(200);
});
