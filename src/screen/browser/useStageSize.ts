/*
 * Keeps the size of the remote page in step with the element that displays it, by observing that
 * element and passing rounded sizes to the driver.
 */
import { type RefObject, useEffect } from 'react';
import type { BrowserStream } from './useBrowserStream';

const MIN_SIZE = { width: 200, height: 150 };

/** Resizes the page to the size of its stage, unless a full-screen view covers it. */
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
      // A collapsed or hidden stage reports a size near zero, which is dropped here. 199.6 × 150
      // rounds to 200 × 150 and still passes.
      if (width >= MIN_SIZE.width && height >= MIN_SIZE.height) driver.resize({ width, height });
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [stage, driver, isCovered]);
}
