import { useCallback, useEffect, useRef, useState } from 'react';
import { hasOpenDialog, hasOpenWindow, whenWorkspaceStands } from './workspaceWindows';

/** How long a window may take to appear before the tab comes back. */
const patience = 4000;
const pause = 120;

/**
 * Brings the workspace to the front of a tab for as long as it shows the window that was asked for.
 */
export function useAppLayer() {
  const [isInFront, setIsInFront] = useState(false);
  const [hasWindow, setHasWindow] = useState(false);
  const [hasDialog, setHasDialog] = useState(false);
  const hadWindow = useRef(false);
  const giveUp = useRef(() => {});

  const leave = useCallback(() => {
    giveUp.current();
    setIsInFront(false);
  }, []);

  const openInApp = useCallback(
    (action: () => void) => {
      giveUp.current();
      hadWindow.current = false;
      setIsInFront(true);
      let timer = 0;
      const start = () => {
        action();
        timer = window.setTimeout(() => hasOpenWindow() || leave(), patience);
      };
      const stopWaiting = whenWorkspaceStands(start, leave);
      giveUp.current = () => {
        stopWaiting();
        window.clearTimeout(timer);
      };
    },
    [leave],
  );

  useEffect(() => {
    let timer = 0;
    const look = () => {
      timer = 0;
      const hasOne = hasOpenWindow();
      setHasWindow(hasOne);
      setHasDialog(hasOpenDialog());
      if (hadWindow.current && !hasOne) leave();
      hadWindow.current = hasOne;
    };
    // Not after a pause without changes: while an answer streams there is none.
    const observer = new MutationObserver(() => {
      timer ||= window.setTimeout(look, pause);
    });
    observer.observe(document.body, {
      subtree: true,
      childList: true,
      attributeFilter: ['open', 'data-mobile-tab', 'aria-modal'],
    });
    return () => {
      observer.disconnect();
      window.clearTimeout(timer);
      giveUp.current();
    };
  }, [leave]);

  return { isInFront, hasWindow, hasDialog, openInApp, leave };
}
