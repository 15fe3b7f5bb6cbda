import { type RefObject, useEffect } from 'react';

/**
 * Focuses an element that has replaced the control the user pressed, because the focus was lost
 * with that control.
 */
export function useInheritFocus(element: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (document.activeElement === document.body) element.current?.focus({ preventScroll: true });
  }, [element]);
}
