import { type RefObject, useLayoutEffect, useState } from 'react';

/** What has opened below a button gives the keyboard's place back to it when it closes. */
export function useOpener(part: RefObject<HTMLElement | null>): void {
  // Read before the part takes the focus.
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const element = part.current;
    return () => {
      const { activeElement, body } = document;
      const isLost = activeElement === body || element?.contains(activeElement);
      if (isLost && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [part, opener]);
}
