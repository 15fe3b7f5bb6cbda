import { useEffect, useState } from 'react';
import { findTopDialog } from './findTopDialog';

/** Returns the topmost open `<dialog>`, or the body, for what must stay usable above all dialogs. */
export function useTopDialog(isWatched: boolean): HTMLElement {
  const [top, setTop] = useState(findTopDialog);
  useEffect(() => {
    if (!isWatched) return;
    const update = () => setTop(findTopDialog());
    update();
    const observer = new MutationObserver(update);
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['open'] });
    return () => observer.disconnect();
  }, [isWatched]);
  return top;
}
