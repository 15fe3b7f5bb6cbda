import { type RefObject, startTransition, useEffect, useMemo, useState } from 'react';
import { codeHash, codeTokenCache } from './codeTokenCache';
import { grammarForSeq59 } from './grammars';
import { highlight, queueHighlight } from './highlightQueue';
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
  const grammar = isOpen || code.length > longestCode ? undefined : grammarForSeq59(language);
  const hasColours = grammar !== undefined && grammar !== 'text';
  const key = useMemo(
    () => (hasColours ? `${language}:${codeHash(code)}` : ''),
    [code, hasColours, language],
  );
  const isNear = useNearViewport(element, codeTokenCache.has(key));
  const [shown, setShown] = useState<{ key: string; tokens: HighlightLine[] | null }>();

  useEffect(() => {
    if (!key || codeTokenCache.has(key)) return;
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
  }, [code, isNear, key, language]);

  if (!key || !isNear) return null;
  return shown?.key === key ? shown.tokens : (codeTokenCache.get(key)?.tokens ?? null);
}
