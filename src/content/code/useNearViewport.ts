import { type RefObject, useEffect, useState } from 'react';

/** Becomes true when the element is near the viewport, and stays true. */
export function useNearViewport(element: RefObject<Element | null>, initially: boolean): boolean {
  const [isNear, setNear] = useState(initially);
  useEffect(() => {
    if (isNear || !element.current) return;
    if (typeof IntersectionObserver !== 'function') {
      setNear(true);
      return;
    }
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) setNear(true);
      },
      // `rootMargin` only extends the viewport. Messages are in a scroll container, which needs
      // `scrollMargin`.
      { rootMargin: '400px 0px', scrollMargin: '400px 0px' },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isNear]);
  return isNear;
}
