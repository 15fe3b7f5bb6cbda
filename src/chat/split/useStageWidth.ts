/*
 * Measures an element before the browser paints and again whenever its size changes.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';

/** Returns null until the element has been measured. */
export function useStageWidth(stage: RefObject<HTMLElement | null>): number | null {
  const [width, setWidth] = useState<number | null>(null);
  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    // A width of 0, as for an element that is not displayed, counts as not measured.
    const measure = () => setWidth(element.clientWidth || null);
    measure();
    // Without ResizeObserver the first measurement stays in use.
    if (typeof ResizeObserver === 'undefined') return;
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [stage]);
  return width;
}
