import { useCallback, useEffect, useRef, useState } from 'react';
import { hasOpenDialog } from '../../shell/kit/closeTopDialog';
import { hasOpenWindow, whenWorkspaceIsReady } from './workspaceWindows';

/**
 * In ms. If no window of the workspace has opened after this time, the current tab is shown
 * again.
 */
const windowTimeoutMs = 4000;
const checkDelayMs = 120;

/** Displays the workspace in front of the current tab while a requested window is open. */
export function useAppLayer() {
  const [isInFront, setIsInFront] = useState(false);
  const [hasWindow, setHasWindow] = useState(false);
  const [hasDialog, setHasDialog] = useState(false);
  const hadWindow = useRef(false);
  const cancelPending = useRef(() => {});

  const leave = useCallback(() => {
    cancelPending.current();
    setIsInFront(false);
  }, []);

  const openInApp = useCallback(
    (action: () => void) => {
      cancelPending.current();
      hadWindow.current = false;
      setIsInFront(true);
      let timer = 0;
      const start = () => {
        action();
        timer = window.setTimeout(() => hasOpenWindow() || leave(), windowTimeoutMs);
      };
      const cancelWait = whenWorkspaceIsReady(start, leave);
      cancelPending.current = () => {
        cancelWait();
        window.clearTimeout(timer);
      };
    },
    [leave],
  );

  useEffect(() => {
    let timer = 0;
    const checkWindows = () => {
      timer = 0;
      const isWindowOpen = hasOpenWindow();
      setHasWindow(isWindowOpen);
      setHasDialog(hasOpenDialog());
      if (hadWindow.current && !isWindowOpen) leave();
      hadWindow.current = isWindowOpen;
    };
    // Throttled, not debounced: while an answer streams, the document never stops changing.
    const observer = new MutationObserver(() => {
      timer ||= window.setTimeout(checkWindows, checkDelayMs);
    });
    observer.observe(document.body, {
      subtree: true,
      childList: true,
      attributeFilter: ['open', 'data-mobile-tab', 'aria-modal'],
    });
    return () => {
      observer.disconnect();
      window.clearTimeout(timer);
      cancelPending.current();
    };
  }, [leave]);

  return { isInFront, hasWindow, hasDialog, openInApp, leave };
}
