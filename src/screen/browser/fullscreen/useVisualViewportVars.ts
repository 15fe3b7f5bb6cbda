/*
 * Measures the visual viewport and writes its height and top offset as CSS variables on the given
 * element, at once and then after each resize or scroll, at most once per frame.
 */
import { type RefObject, useLayoutEffect } from 'react';

/** Keeps an element inside the part of the window that the on-screen keyboard does not cover. */
export function useVisualViewportVars(root: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const viewport = window.visualViewport;
    let frame = 0;
    const measure = () => {
      const { style } = root.current ?? document.documentElement;
      // Where visualViewport is missing, the window's inner height is used and the offset is 0.
      const height = Math.round(viewport?.height ?? window.innerHeight);
      const top = Math.max(0, Math.round(viewport?.offsetTop ?? 0));
      style.setProperty('--r13-vvh', `${height}px`);
      style.setProperty('--r13-vvtop', `${top}px`);
    };
    const scheduleMeasure = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    measure();
    const listenersController = new AbortController();
    const { signal } = listenersController;
    viewport?.addEventListener('resize', scheduleMeasure, { signal });
    viewport?.addEventListener('scroll', scheduleMeasure, { signal });
    window.addEventListener('resize', scheduleMeasure, { signal });
    return () => {
      listenersController.abort();
      // Stops a measurement that was already scheduled from running after the cleanup.
      cancelAnimationFrame(frame);
    };
  }, [root]);
}
