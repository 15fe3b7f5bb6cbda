import type { Point } from '../../shell/kit/zoomView';
import type { BrowserInput, BrowserInputBatch, MouseInput } from './browserState';
import {
  modifierBits,
  mouseButtonName,
  mouseInput,
  type PagePoint,
  tapInput,
  wheelInput,
} from './pageInput';

/** How touches act on the page: "drag" scrolls and taps, "tap" only taps, "scroll" only scrolls. */
export type TouchMode = 'drag' | 'tap' | 'scroll';

const DRAG_THRESHOLD_PX = 10;
const PIXELS_PER_STEP = 28;
const WHEEL_DELTA = 120;
const MAX_STEPS = 20;

const limitSteps = (steps: number) => Math.min(MAX_STEPS, Math.max(-MAX_STEPS, steps));

/** Converts a touch movement into wheel steps, and returns the remaining distance. */
export function accumulateWheel(rest: number, distance: number): { steps: number; rest: number } {
  const sum = rest + distance;
  const steps = Math.trunc(sum / PIXELS_PER_STEP);
  return { steps: limitSteps(steps), rest: sum - steps * PIXELS_PER_STEP };
}

/** Creates a wheel event. Positive steps scroll down. */
export const wheelSteps = (point: PagePoint, steps: number): MouseInput =>
  wheelInput(point, 0, limitSteps(steps) * WHEEL_DELTA);

/** The used fields of a pointer event. */
export interface PagePointerEvent {
  pointerType: string;
  clientX: number;
  clientY: number;
  button: number;
  buttons: number;
  /** The number of clicks in a row. */
  detail: number;
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
}

interface GestureTarget {
  touch: TouchMode;
  /** Returns null for a point outside the picture. */
  pointAt(pointer: Point): PagePoint | null;
  middle(): PagePoint;
  send(input: BrowserInput | BrowserInputBatch): void;
}

const getClickCount = ({ detail }: PagePointerEvent) => Math.min(3, Math.max(1, detail || 1));

/** Converts pointer events into mouse and wheel input for the bot's browser. */
export function createPageGestures() {
  let finger: { start: Point; lastY: number; rest: number; hasMoved: boolean } | null = null;
  /** The pressed mouse button, and its last position on the page. */
  let pressed: { point: PagePoint; button: MouseInput['button'] } | null = null;

  const isFinger = ({ pointerType }: PagePointerEvent, { touch }: GestureTarget) =>
    touch === 'scroll' || pointerType === 'touch' || (pointerType === 'pen' && touch === 'tap');

  const getPagePoint = (event: PagePointerEvent, page: GestureTarget) =>
    page.pointAt({ x: event.clientX, y: event.clientY });

  function scroll(event: PagePointerEvent, page: GestureTarget): void {
    if (!finger) return;
    const distance = finger.lastY - event.clientY;
    const point = getPagePoint(event, page);
    if (page.touch === 'scroll') {
      const { steps, rest } = accumulateWheel(finger.rest, distance);
      finger.rest = rest;
      if (steps !== 0) page.send(wheelSteps(point ?? page.middle(), steps));
    } else if (page.touch === 'tap' || !finger.hasMoved || !point) return;
    else page.send(wheelInput(point, 0, distance));
    finger.lastY = event.clientY;
  }

  return {
    down(event: PagePointerEvent, page: GestureTarget): void {
      const point = getPagePoint(event, page);
      if (isFinger(event, page)) {
        if (!point && page.touch === 'drag') return;
        const start = { x: event.clientX, y: event.clientY };
        finger = { start, lastY: start.y, rest: 0, hasMoved: false };
      } else if (point) {
        const button = mouseButtonName(event.button);
        pressed = { point, button };
        page.send(
          mouseInput('mousePressed', point, button, getClickCount(event), modifierBits(event)),
        );
      }
    },

    move(event: PagePointerEvent, page: GestureTarget): void {
      if (isFinger(event, page)) {
        if (!finger) return;
        const { x, y } = finger.start;
        finger.hasMoved ||= Math.hypot(event.clientX - x, event.clientY - y) > DRAG_THRESHOLD_PX;
        scroll(event, page);
        return;
      }
      const point = getPagePoint(event, page);
      if (!point) return;
      if (pressed) pressed.point = point;
      const button = event.buttons & 1 ? 'left' : 'none';
      page.send(mouseInput('mouseMoved', point, button, 0, modifierBits(event)));
    },

    up(event: PagePointerEvent, page: GestureTarget): void {
      if (isFinger(event, page)) {
        const point = getPagePoint(event, page);
        const isTap = finger && !finger.hasMoved && page.touch !== 'scroll';
        finger = null;
        if (isTap && point) page.send(tapInput(point));
        return;
      }
      // If the button is released outside the picture, the last position on the page is used. The
      // button would stay pressed otherwise.
      const point = getPagePoint(event, page) ?? pressed?.point;
      pressed = null;
      if (!point) return;
      const button = mouseButtonName(event.button);
      page.send(
        mouseInput('mouseReleased', point, button, getClickCount(event), modifierBits(event)),
      );
    },

    /** Releases a pressed button when the browser cancels the pointer. */
    cancel(page: GestureTarget): void {
      finger = null;
      if (pressed) page.send(mouseInput('mouseReleased', pressed.point, pressed.button, 1));
      pressed = null;
    },
  };
}
