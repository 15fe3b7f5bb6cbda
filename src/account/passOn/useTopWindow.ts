/*
 * Tracks the frontmost dialog as React state, refreshed by a DOM observer only while the caller
 * asks for it.
 */
import { useEffect, useState } from 'react';
import { findTopDialog } from '../../shell/kit/findTopDialog';

/** The window in front, also when it changes. */
export function useTopWindow(isWatched: boolean): HTMLElement {
  const [top, setTop] = useState(findTopDialog);
  useEffect(() => {
    if (!isWatched) return;
    const look = () => setTop(findTopDialog());
    // The observer reports later changes only, so the present state must be read once.
    look();
    const observer = new MutationObserver(look);
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['open'] });
    return () => observer.disconnect();
  }, [isWatched]);
  return top;
}
