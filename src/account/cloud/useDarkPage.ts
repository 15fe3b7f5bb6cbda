import { useLayoutEffect } from 'react';

const DARK = '#0B0B0D';

/** Colours what lies around a page that is dark in every theme: the browser's bars and the space
 * that shows when somebody pulls beyond its end. */
export function useDarkPage(): void {
  useLayoutEffect(() => {
    const bar = document.querySelector('meta[name="theme-color"]');
    const before = bar?.getAttribute('content') ?? '';
    const parts = [document.documentElement, document.body];
    const backgrounds = parts.map((part) => part.style.background);
    bar?.setAttribute('content', DARK);
    for (const part of parts) part.style.background = DARK;
    return () => {
      bar?.setAttribute('content', before);
      parts.forEach((part, index) => {
        part.style.background = backgrounds[index] ?? '';
      });
    };
  }, []);
}
