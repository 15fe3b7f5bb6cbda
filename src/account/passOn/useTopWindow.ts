import { useEffect, useState } from 'react';
import { findTopWindow } from '../../shell/kit/findTopWindow';

/** The window in front, also when it changes. */
export function useTopWindow(isWatched: boolean): HTMLElement {
  const [top, setTop] = useState(findTopWindow);
  useEffect(() => {
    if (!isWatched) return;
    const look = () => setTop(findTopWindow());
    look();
    const observer = new MutationObserver(look);
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['open'] });
    return () => observer.disconnect();
  }, [isWatched]);
  return top;
}
