import { useLayoutEffect } from 'react';

const DARK = '#0B0B0D';

/**
 * Darkens the browser bars and the overscroll area while a page is open that is dark in every
 * theme.
 */
export function useDarkPage(): void {
  useLayoutEffect(() => {
    const themeColorMeta = document.querySelector('meta[name="theme-color"]');
    const before = themeColorMeta?.getAttribute('content') ?? '';
    const parts = [document.documentElement, document.body];
    const backgrounds = parts.map((part) => part.style.background);
    themeColorMeta?.setAttribute('content', DARK);
    for (const part of parts) part.style.background = DARK;
    return () => {
      themeColorMeta?.setAttribute('content', before);
      parts.forEach((part, index) => {
        part.style.background = backgrounds[index] ?? '';
      });
    };
  }, []);
}
