import type { gfmTable } from 'micromark-extension-gfm-table';
import { useEffect, useReducer } from 'react';
import { loadOnce } from '../../../engine/loading/loadOnce';

const cjkCharacter =
  '[\\p{sc=Han}\\p{sc=Hira}\\p{sc=Kana}\\p{sc=Hang}\\u3000-\\u303f\\uff00-\\uffef]';
const cjkBesideMarker = new RegExp(`${cjkCharacter}[*_]|[*_]${cjkCharacter}`, 'u');

/** Loaded on demand, because few texts need it. */
const cjkSyntax = loadOnce(async () => {
  const { cjkFriendlyExtension } = await import('micromark-extension-cjk-friendly');
  return cjkFriendlyExtension() as ReturnType<typeof gfmTable>;
});

export const loadCjkEmphasis = cjkSyntax.load;

/**
 * A parser extension for emphasis in Chinese, Japanese and Korean texts, which have no spaces
 * between words. Without it the parser shows some of the asterisks as text.
 */
export const cjkEmphasisIfLoaded = cjkSyntax.ifLoaded;

/** Renders the block again once the parser extension that it needs has loaded. */
export function useCjkEmphasis(text: string): void {
  const [, rerender] = useReducer((count: number) => count + 1, 0);
  const isMissing = !cjkSyntax.ifLoaded() && cjkBesideMarker.test(text);
  useEffect(() => {
    if (!isMissing) return;
    let isMounted = true;
    // If loading fails, the asterisks stay visible. The next block tries again.
    cjkSyntax.load().then(
      () => isMounted && rerender(),
      () => undefined,
    );
    return () => {
      isMounted = false;
    };
  }, [isMissing]);
}
