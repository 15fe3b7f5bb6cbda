import { type RefObject, useLayoutEffect, useRef } from 'react';
import { findFocusedControl } from './findFocusedControl';

/**
 * Restores the focus after a section was busy. A control loses the focus when it is disabled or
 * removed. Afterwards the same control gets it back, or else the section itself.
 */
export function useFocusAfterBusy<Part extends HTMLElement = HTMLDivElement>(
  isBusy: boolean,
  given?: RefObject<Part | null>,
): RefObject<Part | null> {
  const own = useRef<Part>(null);
  const section = given ?? own;
  const lastFocused = useRef<HTMLElement | null>(null);

  useLayoutEffect(() => {
    if (isBusy) {
      lastFocused.current = findFocusedControl(section.current);
      return;
    }
    const focused = document.activeElement;
    const last = lastFocused.current;
    lastFocused.current = null;
    // The user may have focused another element meanwhile.
    if (!last || (focused !== document.body && focused !== last)) return;
    const target = last.isConnected && !last.matches(':disabled') ? last : section.current;
    target?.focus({ preventScroll: true });
  }, [isBusy, section]);

  return section;
}
