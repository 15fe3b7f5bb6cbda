/*
 * Listens on the document only while active, and calls the latest `onClose` on an outside press or
 * Escape.
 */
import { type RefObject, useEffect, useRef } from 'react';

/** Closes what is open when the user presses elsewhere, or Escape. */
export function useOutsideClick(
  isActive: boolean,
  element: RefObject<HTMLElement | null>,
  onClose: () => void,
): void {
  // Holds the newest callback, so a caller may pass a new function on each render without the
  // document listeners being attached again.
  const close = useRef(onClose);
  useEffect(() => {
    close.current = onClose;
  });

  useEffect(() => {
    if (!isActive) return;
    const closeOutside = (event: PointerEvent) => {
      // Without a mounted element, a press anywhere counts as outside.
      if (!element.current?.contains(event.target as Node)) close.current();
    };
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape') close.current();
    };
    document.addEventListener('pointerdown', closeOutside);
    document.addEventListener('keydown', closeOnEscape);
    return () => {
      document.removeEventListener('pointerdown', closeOutside);
      document.removeEventListener('keydown', closeOnEscape);
    };
  }, [isActive, element]);
}
