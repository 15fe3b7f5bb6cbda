import { useEffect, useState } from 'react';
import { minKeyboardHeight, trackVisualViewport } from './visualViewport';

const textTypes = ['', 'text', 'search', 'email', 'url', 'tel', 'password', 'number'];

/** Whether an element opens the on-screen keyboard when it gets the focus. */
function isTextEntryElement(element: Element | null): boolean {
  if (element instanceof HTMLTextAreaElement) return true;
  if (element instanceof HTMLInputElement) {
    return textTypes.includes((element.getAttribute('type') ?? '').toLowerCase());
  }
  return element instanceof HTMLElement && element.isContentEditable === true;
}

const isTextInputFocused = () => isTextEntryElement(document.activeElement);

/**
 * The time in ms after which a lost focus means that the keyboard has closed. Between two fields,
 * no element has the focus for a moment. A tap on a button also takes the focus early, and a
 * layout change would move the button away from the finger.
 */
const focusDelayMs = 250;

function useFocusSignal(isEnabled: boolean): boolean {
  const [isFocused, setIsFocused] = useState(false);
  useEffect(() => {
    if (!isEnabled) return;
    let timer = 0;
    const check = () => {
      window.clearTimeout(timer);
      setIsFocused(isTextInputFocused());
    };
    const checkSoon = () => {
      window.clearTimeout(timer);
      timer = window.setTimeout(check, focusDelayMs);
    };
    const onFocus = () => (isTextInputFocused() ? check() : checkSoon());
    check();
    document.addEventListener('focusin', onFocus);
    document.addEventListener('focusout', checkSoon);
    return () => {
      window.clearTimeout(timer);
      document.removeEventListener('focusin', onFocus);
      document.removeEventListener('focusout', checkSoon);
    };
  }, [isEnabled]);
  return isFocused;
}

function useViewportSignal(isEnabled: boolean): boolean {
  const [isCovered, setIsCovered] = useState(false);
  useEffect(() => {
    const area = window.visualViewport;
    if (!isEnabled || !area) return;
    const measure = () =>
      setIsCovered(isTextInputFocused() && window.innerHeight - area.height > minKeyboardHeight);
    measure();
    area.addEventListener('resize', measure);
    return () => area.removeEventListener('resize', measure);
  }, [isEnabled]);
  return isCovered;
}

/**
 * Whether the on-screen keyboard is open. Meanwhile the page uses only the area that the keyboard
 * leaves visible.
 */
export function useMobileKeyboard(isEnabled: boolean): boolean {
  const isFocused = useFocusSignal(isEnabled);
  const isCovered = useViewportSignal(isEnabled);
  const isOpen = isEnabled && (isFocused || isCovered);
  useEffect(() => {
    const area = window.visualViewport;
    if (isOpen && area) return trackVisualViewport(area);
  }, [isOpen]);
  return isOpen;
}
