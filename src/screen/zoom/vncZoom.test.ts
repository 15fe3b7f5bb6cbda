// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyVncZoom, attachVncZoom, type RemoteDesktop } from './vncZoom';

let desktop: RemoteDesktop;
let zooms: number[];
let handle: ReturnType<typeof attachVncZoom>;
const reached = vi.fn();
const frames: (() => void)[] = [];
/**
 * Holds the callback given to the stubbed observer, so that a test can report a change of size by
 * calling it.
 */
let resize = () => {};

/** A desktop of 1600 × 800 in a screen of 400 × 400 at the corner of the window. */
beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(notice: () => void) {
        resize = notice;
      }
      observe() {}
      disconnect() {}
    },
  );
  // The new length of the queue serves as the frame's handle. Nothing runs until a test takes the
  // callback out.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run));
  vi.stubGlobal('cancelAnimationFrame', () => frames.splice(0));
  const screen = document.createElement('div');
  const canvas = document.createElement('canvas');
  screen.append(canvas);
  document.body.append(screen);
  // jsdom does no layout and would report 0 here, for which `fitScale` falls back to 1.
  Object.defineProperties(screen, { clientWidth: { value: 400 }, clientHeight: { value: 400 } });
  screen.scrollTo = ((x: number, y: number) =>
    Object.assign(screen, { scrollLeft: x, scrollTop: y })) as never;
  screen.scrollBy = ((x: number, y: number) =>
    screen.scrollTo(screen.scrollLeft + x, screen.scrollTop + y)) as never;
  screen.getBoundingClientRect = () => new DOMRect(0, 0, 400, 400);
  desktop = {
    ...{ screen, canvas, size: { width: 1600, height: 800 } },
    ...{ isClipped: false, isFitted: true, scale: 0.25 },
  };
  // The box follows the current scale and scroll: at 0.25 it is 400 × 200 with its top at 100, at
  // 0.5 it is 800 × 400 with its top at 0.
  canvas.getBoundingClientRect = () => {
    const [width, height] = [1600 * desktop.scale, 800 * desktop.scale];
    return new DOMRect(-screen.scrollLeft, Math.max(0, (400 - height) / 2), width, height);
  };
  reached.mockClear();
  canvas.addEventListener('gesturemove', reached);
  zooms = [];
  handle = attachVncZoom(desktop, screen, (zoom) => zooms.push(zoom));
});
afterEach(() => {
  handle.detach();
  document.body.replaceChildren();
});

/**
 * The event does not bubble, yet the capturing listener on the screen still sees it before the
 * canvas does.
 */
const gesture = (phase: string, type: string, detail: object) =>
  desktop.canvas?.dispatchEvent(
    new CustomEvent(`gesture${phase}`, {
      cancelable: true,
      detail: { type, clientX: 200, clientY: 200, magnitudeX: 0, magnitudeY: 0, ...detail },
    }),
  );

it('changes nothing before the first picture of the desktop', () => {
  desktop.size = null;
  expect(applyVncZoom(desktop, 9)).toBe(4);
  expect(desktop).toMatchObject({ isFitted: true, scale: 0.25 });
});

it('enlarges around two fingers, a little beyond the limit while they pull', () => {
  gesture('start', 'pinch', { magnitudeX: 30, magnitudeY: 40 });
  // The spread grows from 50 to 100, so the zoom is 2 and the scale 0.25 × 2. The focus at half
  // the width gives a scroll of 0.5 × 800 − 200 = 200.
  gesture('move', 'pinch', { magnitudeX: 60, magnitudeY: 80 });
  expect(desktop).toMatchObject({ isFitted: false, scale: 0.5 });
  expect(desktop.screen?.scrollLeft).toBe(200);
  // 300 / 50 asks for 6, and a quarter of the excess over 4 remains: 4.5.
  gesture('move', 'pinch', { magnitudeX: 300 });
  expect(zooms.at(-1)).toBe(4.5);
  gesture('end', 'pinch', { magnitudeX: 300 });
  expect(zooms.at(-1)).toBe(4);
  expect(reached).not.toHaveBeenCalled();
  handle.reset();
  expect(desktop).toMatchObject({ isFitted: true });
  expect(desktop.screen?.scrollLeft).toBe(0);
});

it('leaves a finger to the remote side until the desktop is enlarged', () => {
  gesture('start', 'onedrag', {});
  gesture('move', 'onedrag', { clientX: 180 });
  expect(reached).toHaveBeenCalledOnce();
  handle.set(2);
  gesture('start', 'onedrag', {});
  // The finger moves 20 to the left, so the scroll grows from 200 to 220.
  gesture('move', 'onedrag', { clientX: 180 });
  expect(reached).toHaveBeenCalledOnce();
  expect(desktop.screen?.scrollLeft).toBe(220);
  gesture('move', 'twodrag', {});
  expect(reached).toHaveBeenCalledTimes(2);
});

it('keeps its zoom when the client fits the desktop anew', () => {
  handle.set(2);
  desktop.scale = 0.25;
  resize();
  // The first frame queues the second, so the length must be read again on each turn.
  while (frames.length > 0) frames.shift()?.();
  expect(desktop.scale).toBe(0.5);
  // Zooming again from the refitted canvas alone would scroll to 600, so this shows that the old
  // offset is put back.
  expect(desktop.screen?.scrollLeft).toBe(200);
});
