import { LEAVE_END_DISTANCE } from './scrollPin';

/** Movements with shorter pauses than this belong to one gesture. */
const GESTURE_GAP_MS = 300;
/** A scroll event within this time after a gesture counts as the reader's own scrolling. */
export const GESTURE_EFFECT_MS = 160;
const HOLD_MS = 600;
/** The longest time between the request for a jump and the first scroll event. */
const JUMP_START_MS = 400;

export interface ScrollIntent {
  /**
   * `touch` and `wheel` return true once the reader has scrolled up far enough to leave the end.
   */
  touch(up: number): boolean;
  wheel(up: number): boolean;
  /** The reader has pressed a scroll key or released the scrollbar. */
  press(): void;
  drag(isDragging: boolean): void;
  /** The page scrolls to something at the reader's request. */
  jump(): void;
  /**
   * Keeps the feed at its end for a moment and ignores the remaining momentum of earlier
   * scrolling.
   */
  hold(): void;
  release(): void;
  isActive(): boolean;
  isHolding(): boolean;
}

/** Distinguishes the reader's own scrolling from scrolling by the page. */
export function createScrollIntent(now: () => number): ScrollIntent {
  let distance = 0;
  let lastGesture = Number.NEGATIVE_INFINITY;
  let lastWheel = Number.NEGATIVE_INFINITY;
  let lastMomentum = Number.NEGATIVE_INFINITY;
  let holdUntil = Number.NEGATIVE_INFINITY;
  let isDragging = false;

  const isHolding = () => now() < holdUntil;
  const release = () => {
    holdUntil = Number.NEGATIVE_INFINITY;
  };
  const touch = (up: number) => {
    if (now() - lastGesture > GESTURE_GAP_MS) distance = 0;
    distance = Math.max(0, distance + up);
    lastGesture = now();
    return distance >= LEAVE_END_DISTANCE;
  };
  const press = () => {
    release();
    lastGesture = now();
    distance = 0;
  };

  return {
    touch,
    wheel(up) {
      lastWheel = now();
      if (isHolding() && lastWheel - lastMomentum < GESTURE_GAP_MS) {
        lastMomentum = lastWheel;
        return false;
      }
      lastMomentum = Number.NEGATIVE_INFINITY;
      return touch(up);
    },
    press,
    drag(isOn) {
      if (isOn || isDragging) press();
      isDragging = isOn;
    },
    jump() {
      press();
      lastGesture = now() + JUMP_START_MS - GESTURE_EFFECT_MS;
    },
    hold() {
      lastMomentum = lastWheel;
      distance = 0;
      lastGesture = Number.NEGATIVE_INFINITY;
      isDragging = false;
      holdUntil = now() + HOLD_MS;
    },
    release,
    isActive: () => isDragging || now() - lastGesture <= GESTURE_EFFECT_MS,
    isHolding,
  };
}
