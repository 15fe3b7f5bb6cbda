import { type RefObject, useLayoutEffect, useRef } from 'react';
import { findFocusedControl } from '../../shell/kit/findFocusedControl';

/**
 * Moves the keyboard focus between the call button and the bar of the running call when they
 * replace each other.
 */
export function useCallFocus(isBusy: boolean): RefObject<HTMLDivElement | null> {
  const control = useRef<HTMLDivElement>(null);
  const hadFocus = useRef(false);
  useLayoutEffect(() => {
    if (isBusy) {
      hadFocus.current = findFocusedControl(control.current) !== null;
      return;
    }
    const isFree =
      findFocusedControl(control.current) !== null || document.activeElement === document.body;
    if (hadFocus.current && isFree) {
      control.current
        ?.querySelector<HTMLElement>('.composer-voice, .live-call-bar [aria-pressed]')
        ?.focus({ preventScroll: true });
    }
    hadFocus.current = false;
  }, [isBusy]);
  return control;
}
