import { useEffect, useState } from 'react';

const findTopWindow = (): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>('dialog[open]')].at(-1) ?? document.body;

/** The window in front. While one of the platform's is open, nothing outside it can be pressed. */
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
