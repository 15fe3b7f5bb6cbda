import { type RefObject, startTransition, useEffect, useMemo, useState } from 'react';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { codeHash, codeTokenCache } from './codeTokenCache';
import type { HighlightLine } from './syntaxColors';

/** Becomes true when the element is near the viewport, and stays true. */
function useNearViewport(element: RefObject<Element | null>, initially: boolean): boolean {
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

const maxCodeLength = 100_000;

/**
 * Returns the highlighted lines of completed code once it is near the viewport, and null before
 * that.
 */
export function useCodeTokens(
  element: RefObject<Element | null>,
  code: string,
  language: string,
  isOpen: boolean,
): HighlightLine[] | null {
  const canHighlight = !isOpen && language !== '' && code.length <= maxCodeLength;
  const key = useMemo(
    () => (canHighlight ? `${language}:${codeHash(code)}` : ''),
    [code, canHighlight, language],
  );
  const isNear = useNearViewport(element, codeTokenCache.has(key));
  const [shown, setShown] = useState<{ key: string; tokens: HighlightLine[] | null }>();

  useEffect(() => {
    if (!key || codeTokenCache.has(key)) return;
    return startAfterFirstScreen(async () => {
      const { highlight, queueHighlight } = await loadWithRetry(() => import('./highlightQueue'));
      if (!isNear) return queueHighlight(key, code, language);
      let isCurrent = true;
      const show = () => {
        const tokens = codeTokenCache.get(key)?.tokens ?? null;
        // Rendering long code takes a while. A transition keeps the page responsive.
        if (isCurrent) startTransition(() => setShown({ key, tokens }));
      };
      // If highlighting fails, the code stays plain.
      highlight({ key, code, language }).then(show, () => undefined);
      return () => {
        isCurrent = false;
      };
    });
  }, [code, isNear, key, language]);

  if (!key || !isNear) return null;
  return shown?.key === key ? shown.tokens : (codeTokenCache.get(key)?.tokens ?? null);
}
