import { type RefObject, useLayoutEffect, useState } from 'react';

/** Returns the focus to the button that opened the panel when the panel closes. */
export function useReturnFocus(panel: RefObject<HTMLElement | null>): void {
  // Reads the focused element during the render, before the panel takes the focus.
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const element = panel.current;
    return () => {
      const { activeElement, body } = document;
      const isLost = activeElement === body || element?.contains(activeElement);
      if (isLost && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [panel, opener]);
}
