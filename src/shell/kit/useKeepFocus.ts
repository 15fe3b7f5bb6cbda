import { type RefObject, useLayoutEffect, useRef } from 'react';
import { focusedIn } from './focusedIn';

/**
 * A control that is disabled or taken away loses the keyboard's place. Once the part around it
 * rests again, this gives it back: to the same control, or to that part itself.
 */
export function useKeepFocus<Part extends HTMLElement = HTMLDivElement>(
  isBusy: boolean,
  given?: RefObject<Part | null>,
): RefObject<Part | null> {
  const own = useRef<Part>(null);
  const part = given ?? own;
  const pressed = useRef<HTMLElement | null>(null);

  useLayoutEffect(() => {
    if (isBusy) {
      pressed.current = focusedIn(part.current);
      return;
    }
    const focused = document.activeElement;
    const last = pressed.current;
    pressed.current = null;
    // Who has gone on to another place stays there.
    if (!last || (focused !== document.body && focused !== last)) return;
    const target = last.isConnected && !last.matches(':disabled') ? last : part.current;
    target?.focus({ preventScroll: true });
  }, [isBusy, part]);

  return part;
}
