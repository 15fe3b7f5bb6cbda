import { type RefObject, useLayoutEffect } from 'react';

/** Keeps an element within the part of the window that the phone's keyboard leaves free. */
export function useVisualViewportVars(root: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const viewport = window.visualViewport;
    let frame = 0;
    const measure = () => {
      const { style } = root.current ?? document.documentElement;
      const height = Math.round(viewport?.height ?? window.innerHeight);
      const top = Math.max(0, Math.round(viewport?.offsetTop ?? 0));
      style.setProperty('--r13-vvh', `${height}px`);
      style.setProperty('--r13-vvtop', `${top}px`);
    };
    const measureSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    measure();
    const end = new AbortController();
    const { signal } = end;
    viewport?.addEventListener('resize', measureSoon, { signal });
    viewport?.addEventListener('scroll', measureSoon, { signal });
    window.addEventListener('resize', measureSoon, { signal });
    return () => {
      end.abort();
      cancelAnimationFrame(frame);
    };
  }, [root]);
}
