import { type RefObject, useEffect } from 'react';

/** What takes the place of a pressed control takes the keyboard's place with it. */
export function useTakeFocus(part: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (document.activeElement === document.body) part.current?.focus({ preventScroll: true });
  }, [part]);
}
