/*
 * Detects a long press with a timer that starts on touch and is cancelled when the finger moves
 * too far or lifts. The timer and the flags live in one closure per component, so handlers of
 * different elements share a single press. The closure is created once, which keeps the handlers
 * stable, and it reaches the current callback through a ref.
 */
import { type TouchEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';

const longPressMs = 480;
const maxMovePx = 10;

function createLongPress(report: (id: string) => void) {
  let timer: number | undefined;
  let start: { x: number; y: number } | null = null;
  let isLong = false;
  const cancel = () => window.clearTimeout(timer);

  const handlersFor = (id: string) => ({
    onTouchStart(event: TouchEvent) {
      const touch = event.touches[0];
      isLong = false;
      start = touch ? { x: touch.clientX, y: touch.clientY } : null;
      // A second touch restarts the wait, so two timers never run at once.
      cancel();
      timer = window.setTimeout(() => {
        isLong = true;
        report(id);
      }, longPressMs);
    },
    onTouchMove(event: TouchEvent) {
      const touch = event.touches[0];
      if (!touch || !start) return;
      // Measured from the start in a straight line. A move of 6 and 8 pixels is exactly 10 and
      // still counts as holding; 8 and 8 is about 11.3 and cancels.
      if (Math.hypot(touch.clientX - start.x, touch.clientY - start.y) > maxMovePx) cancel();
    },
    onTouchEnd(event: TouchEvent) {
      cancel();
      // The browser would otherwise fire a click, which opens the chat.
      if (isLong) event.preventDefault();
      isLong = false;
    },
    onTouchCancel: cancel,
  });
  return { cancel, handlersFor };
}

export type LongPressHandlers = ReturnType<ReturnType<typeof createLongPress>['handlersFor']>;

/** Returns a stable function that creates the touch handlers for the element with this id. */
export function useLongPress(onLongPress: (id: string) => void): (id: string) => LongPressHandlers {
  const latest = useRef(onLongPress);
  // Has no dependency list, so it stores the newest callback after every render, and a timer
  // already running calls that one.
  useLayoutEffect(() => {
    latest.current = onLongPress;
  });
  const [press] = useState(() => createLongPress((id) => latest.current(id)));
  // Clears a waiting timer on unmount, so nothing is reported for an element that is gone.
  useEffect(() => press.cancel, [press]);
  return press.handlersFor;
}
