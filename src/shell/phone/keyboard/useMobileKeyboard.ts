import { useEffect, useState } from 'react';
import { isTextInputFocused } from './textEntry';
import { followVisibleArea } from './visibleArea';

/**
 * From one field to the next the focus is nowhere for a moment. And a tap on a button takes the focus
 * before the finger lifts: a page that moved at once would slip away under it.
 */
const focusPause = 250;
/** Browser bars come and go too, but they are lower than any keyboard. */
const keyboardHeight = 120;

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
      timer = window.setTimeout(check, focusPause);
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
      setIsCovered(isTextInputFocused() && window.innerHeight - area.height > keyboardHeight);
    measure();
    area.addEventListener('resize', measure);
    return () => area.removeEventListener('resize', measure);
  }, [isEnabled]);
  return isCovered;
}

/** Whether the on-screen keyboard is open; while it is, the page keeps to what it leaves visible. */
export function useMobileKeyboard(isEnabled: boolean): boolean {
  const isFocused = useFocusSignal(isEnabled);
  const isCovered = useViewportSignal(isEnabled);
  const isOpen = isEnabled && (isFocused || isCovered);
  useEffect(() => {
    const area = window.visualViewport;
    if (isOpen && area) return followVisibleArea(area);
  }, [isOpen]);
  return isOpen;
}
