import { type RefObject, useLayoutEffect, useRef } from 'react';
import { focusedIn } from '../../shell/kit/focusedIn';

/**
 * A control that is disabled or taken away loses the keyboard's place. Once the card rests again,
 * this gives it back: to the same control, or to the card itself.
 */
export function useKeepFocus(isBusy: boolean): RefObject<HTMLDivElement | null> {
  const card = useRef<HTMLDivElement>(null);
  const pressed = useRef<HTMLElement | null>(null);

  useLayoutEffect(() => {
    if (isBusy) {
      pressed.current = focusedIn(card.current);
      return;
    }
    const focused = document.activeElement;
    const last = pressed.current;
    pressed.current = null;
    // Who has gone on to another place stays there.
    if (!last || (focused !== document.body && focused !== last)) return;
    const target = last.isConnected && !last.matches(':disabled') ? last : card.current;
    target?.focus({ preventScroll: true });
  }, [isBusy]);

  return card;
}
