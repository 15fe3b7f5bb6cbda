import { useEffect, useRef } from 'react';

const pause = 30;
const retries = 10;

/**
 * Focuses a dialog after it was opened. Tries several times, because the dialog may render a
 * moment later.
 */
export function useFocusDialogRetry(isOpen: boolean, findTarget: () => HTMLElement | null): void {
  const latest = useRef(findTarget);
  useEffect(() => {
    latest.current = findTarget;
  });

  useEffect(() => {
    if (!isOpen) return;
    let timer = 0;
    const tryFocus = (left: number) => {
      const target = latest.current();
      const dialog = target?.closest('[role="dialog"]') ?? target;
      if (target && !dialog?.contains(document.activeElement))
        target.focus({ preventScroll: true });
      if (dialog?.contains(document.activeElement) || left === 0) return;
      timer = window.setTimeout(() => tryFocus(left - 1), pause);
    };
    tryFocus(retries);
    return () => window.clearTimeout(timer);
  }, [isOpen]);
}
