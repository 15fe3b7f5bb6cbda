import { type RefObject, useLayoutEffect, useRef } from 'react';
import { restoreFocus } from './restoreFocus';
import { useBack } from './useBack';

/**
 * Opens the `<dialog>` with the returned ref above the page while it is mounted. The back button
 * calls `onClose`.
 */
export function useModalDialog(onClose: () => void): RefObject<HTMLDialogElement | null> {
  const dialog = useRef<HTMLDialogElement>(null);
  useBack(onClose);
  // A layout effect, because its cleanup has to return the focus to the opener before the next
  // dialog mounts and remembers the focused element.
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const opener = document.activeElement;
    // Old web views support the `<dialog>` element, but not `showModal()`.
    if (element.showModal) element.showModal();
    else element.setAttribute('open', '');
    return () => {
      element.close?.();
      restoreFocus(opener);
    };
  }, []);
  return dialog;
}
