import { type RefObject, useEffect } from 'react';
import type { BrowserStream } from './useBrowserStream';

const SMALLEST = { width: 200, height: 150 };

/** Lets the page be as large as the place where it is shown, unless it is shown larger elsewhere. */
export function useStageSize(
  stage: RefObject<HTMLElement | null>,
  { driver }: BrowserStream,
  isCovered = false,
): void {
  useEffect(() => {
    const element = stage.current;
    if (!element || !driver || isCovered) return;
    const sizes = new ResizeObserver(([entry]) => {
      const width = Math.round(entry?.contentRect.width ?? 0);
      const height = Math.round(entry?.contentRect.height ?? 0);
      if (width >= SMALLEST.width && height >= SMALLEST.height) driver.resize({ width, height });
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [stage, driver, isCovered]);
}
