import { type RefObject, useLayoutEffect, useRef } from 'react';
import { isComposingKey } from '../../../shell/kit/isComposingKey';
import { restoreFocus } from '../../../shell/kit/restoreFocus';

const textField = 'textarea, input:not([type="radio"]), [contenteditable="true"]';

/** Whether a modal dialog is open above the panel. */
const isBelowDialog = (panel: HTMLElement | null): boolean =>
  [...document.querySelectorAll('[aria-modal="true"]')].some(
    (window) => !window.contains(panel) && window.checkVisibility?.() !== false,
  );

/**
 * Closes the panel on Escape unless another element handles the key, and then returns the focus
 * to the element that opened the panel.
 */
export function useCanvasKeys(panel: RefObject<HTMLElement | null>, onClose: () => void): void {
  const close = useRef(onClose);
  useLayoutEffect(() => {
    close.current = onClose;
  });

  useLayoutEffect(() => {
    const element = panel.current;
    const opener = document.activeElement;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || isComposingKey(event)) return;
      const isTyping = event.target instanceof Element && event.target.closest(textField);
      if (isTyping || isBelowDialog(element)) return;
      event.preventDefault();
      close.current();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      if (element?.contains(document.activeElement)) restoreFocus(opener);
    };
  }, [panel]);
}
