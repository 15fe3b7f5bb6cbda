import type { Point } from '../../shell/kit/zoomView';
import {
  modifierBits,
  mouseButtonName,
  mouseInput,
  type PagePoint,
  tapInput,
  wheelInput,
} from './pageInput';
import type { BrowserInput, BrowserInputBatch, MouseInput } from './types';

/** What a finger does in the page: scroll it like a sheet, only press, or only scroll. */
export type TouchUse = 'drag' | 'tap' | 'scroll';

const MOVED_AFTER = 10;
const WHEEL_EVERY = 28;
const WHEEL_STEP = 120;
const MOST_STEPS = 20;

const limitSteps = (steps: number) => Math.min(MOST_STEPS, Math.max(-MOST_STEPS, steps));

/** Turns the way of a finger into steps of a wheel, and keeps what is no whole step yet. */
export function accumulateWheel(rest: number, way: number): { steps: number; rest: number } {
  const sum = rest + way;
  const steps = Math.trunc(sum / WHEEL_EVERY);
  return { steps: limitSteps(steps), rest: sum - steps * WHEEL_EVERY };
}

/** Some steps of a wheel, down when the number is positive. */
export const wheelSteps = (point: PagePoint, steps: number): MouseInput =>
  wheelInput(point, 0, limitSteps(steps) * WHEEL_STEP);

/** The parts of a pointer event that count. */
export interface PagePress {
  pointerType: string;
  clientX: number;
  clientY: number;
  button: number;
  buttons: number;
  /** How many clicks in a row. */
  detail: number;
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
}

interface Page {
  touch: TouchUse;
  /** Null beside the picture. */
  pointAt(pointer: Point): PagePoint | null;
  middle(): PagePoint;
  send(input: BrowserInput | BrowserInputBatch): void;
}

const clicksOf = ({ detail }: PagePress) => Math.min(3, Math.max(1, detail || 1));

/** What the pointer does in the page of the bot's browser while the user steers it. */
export function createPageGestures() {
  let finger: { start: Point; lastY: number; rest: number; hasMoved: boolean } | null = null;
  /** Where the button that is held was last over the page. */
  let pressed: { point: PagePoint; button: MouseInput['button'] } | null = null;

  const isFinger = ({ pointerType }: PagePress, { touch }: Page) =>
    touch === 'scroll' || pointerType === 'touch' || (pointerType === 'pen' && touch === 'tap');

  const pointOf = (press: PagePress, page: Page) =>
    page.pointAt({ x: press.clientX, y: press.clientY });

  function scroll(press: PagePress, page: Page): void {
    if (!finger) return;
    const way = finger.lastY - press.clientY;
    const point = pointOf(press, page);
    if (page.touch === 'scroll') {
      const { steps, rest } = accumulateWheel(finger.rest, way);
      finger.rest = rest;
      if (steps !== 0) page.send(wheelSteps(point ?? page.middle(), steps));
    } else if (page.touch === 'tap' || !finger.hasMoved || !point) return;
    else page.send(wheelInput(point, 0, way));
    finger.lastY = press.clientY;
  }

  return {
    down(press: PagePress, page: Page): void {
      const point = pointOf(press, page);
      if (isFinger(press, page)) {
        if (!point && page.touch === 'drag') return;
        const start = { x: press.clientX, y: press.clientY };
        finger = { start, lastY: start.y, rest: 0, hasMoved: false };
      } else if (point) {
        const button = mouseButtonName(press.button);
        pressed = { point, button };
        page.send(mouseInput('mousePressed', point, button, clicksOf(press), modifierBits(press)));
      }
    },

    move(press: PagePress, page: Page): void {
      if (isFinger(press, page)) {
        if (!finger) return;
        const { x, y } = finger.start;
        finger.hasMoved ||= Math.hypot(press.clientX - x, press.clientY - y) > MOVED_AFTER;
        scroll(press, page);
        return;
      }
      const point = pointOf(press, page);
      if (!point) return;
      if (pressed) pressed.point = point;
      const button = press.buttons & 1 ? 'left' : 'none';
      page.send(mouseInput('mouseMoved', point, button, 0, modifierBits(press)));
    },

    up(press: PagePress, page: Page): void {
      if (isFinger(press, page)) {
        const point = pointOf(press, page);
        const isTap = finger && !finger.hasMoved && page.touch !== 'scroll';
        finger = null;
        if (isTap && point) page.send(tapInput(point));
        return;
      }
      // A button that is let go beside the picture must not stay pressed in the page.
      const point = pointOf(press, page) ?? pressed?.point;
      pressed = null;
      if (!point) return;
      const button = mouseButtonName(press.button);
      page.send(mouseInput('mouseReleased', point, button, clicksOf(press), modifierBits(press)));
    },

    /** Something else has taken the pointer away. */
    cancel(page: Page): void {
      finger = null;
      if (pressed) page.send(mouseInput('mouseReleased', pressed.point, pressed.button, 1));
      pressed = null;
    },
  };
}
