import { type RefObject, startTransition, useEffect, useMemo, useState } from 'react';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { codeHash, codeTokenCache } from './codeTokenCache';
import type { HighlightLine } from './tokenise';
import { useNearViewport } from './useNearViewport';

const longestCode = 100_000;

/** The coloured lines of a finished code, as soon as someone may see them. */
export function useCodeTokens(
  element: RefObject<Element | null>,
  code: string,
  language: string,
  isOpen: boolean,
): HighlightLine[] | null {
  const canHaveColours = !isOpen && language !== '' && code.length <= longestCode;
  const key = useMemo(
    () => (canHaveColours ? `${language}:${codeHash(code)}` : ''),
    [code, canHaveColours, language],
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
        // A long code takes several moments to draw; the page stays usable between them.
        if (isCurrent) startTransition(() => setShown({ key, tokens }));
      };
      // Without colours the code is still there.
      highlight({ key, code, language }).then(show, () => undefined);
      return () => {
        isCurrent = false;
      };
    });
  }, [code, isNear, key, language]);

  if (!key || !isNear) return null;
  return shown?.key === key ? shown.tokens : (codeTokenCache.get(key)?.tokens ?? null);
}
