import { leaveAfter } from './scrollPin';

/** Movements closer than this are one gesture. */
const gestureGapMs = 300;
/** A scroll within this time of a gesture is the reader's own. */
export const graceMs = 160;
const holdMs = 600;
/** How long a jump takes at most until the page has begun to scroll. */
const jumpMs = 400;

export interface ScrollIntent {
  /** Each answers whether the reader has now scrolled up far enough to leave the end. */
  touch(up: number): boolean;
  wheel(up: number): boolean;
  /** A key was pressed, or the scrollbar let go. */
  press(): void;
  drag(isDragging: boolean): void;
  /** He has asked the page to scroll to something. */
  jump(): void;
  /** The feed stays at its end for a moment, whatever momentum is left of scrolling before. */
  hold(): void;
  release(): void;
  isActive(): boolean;
  isHolding(): boolean;
}

/** Tells the reader's own scrolling from what the page does by itself. */
export function createScrollIntent(now: () => number): ScrollIntent {
  let distance = 0;
  let lastGesture = Number.NEGATIVE_INFINITY;
  let lastWheel = Number.NEGATIVE_INFINITY;
  let momentumSince = Number.NEGATIVE_INFINITY;
  let holdUntil = Number.NEGATIVE_INFINITY;
  let isDragging = false;

  const isHolding = () => now() < holdUntil;
  const release = () => {
    holdUntil = Number.NEGATIVE_INFINITY;
  };
  const touch = (up: number) => {
    if (now() - lastGesture > gestureGapMs) distance = 0;
    distance = Math.max(0, distance + up);
    lastGesture = now();
    return distance >= leaveAfter;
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
      if (isHolding() && lastWheel - momentumSince < gestureGapMs) {
        momentumSince = lastWheel;
        return false;
      }
      momentumSince = Number.NEGATIVE_INFINITY;
      return touch(up);
    },
    press,
    drag(isOn) {
      if (isOn || isDragging) press();
      isDragging = isOn;
    },
    jump() {
      press();
      lastGesture = now() + jumpMs - graceMs;
    },
    hold() {
      momentumSince = lastWheel;
      distance = 0;
      lastGesture = Number.NEGATIVE_INFINITY;
      isDragging = false;
      holdUntil = now() + holdMs;
    },
    release,
    isActive: () => isDragging || now() - lastGesture <= graceMs,
    isHolding,
  };
}
