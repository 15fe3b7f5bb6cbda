import { type RefObject, useEffect, useState } from 'react';

/** True from the first moment on in which the element is almost to be seen. */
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
      // The feed scrolls by itself, so its own margin counts.
      { rootMargin: '400px 0px', scrollMargin: '400px 0px' },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isNear]);
  return isNear;
}
