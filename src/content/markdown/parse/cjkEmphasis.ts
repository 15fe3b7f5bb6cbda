import type { gfmTable } from 'micromark-extension-gfm-table';
import { useEffect, useReducer } from 'react';
import { loadOnce } from '../../../engine/loading/loadOnce';

const letter = '[\\p{sc=Han}\\p{sc=Hira}\\p{sc=Kana}\\p{sc=Hang}\\u3000-\\u303f\\uff00-\\uffef]';
const besideMark = new RegExp(`${letter}[*_]|[*_]${letter}`, 'u');

/** Few texts need it, so it is no part of the first screen. */
const syntax = loadOnce(async () => {
  const { cjkFriendlyExtension } = await import('micromark-extension-cjk-friendly');
  return cjkFriendlyExtension() as ReturnType<typeof gfmTable>;
});

export const loadCjkEmphasis = syntax.load;

/**
 * Emphasis beside Chinese, Japanese and Korean writing, which puts no blanks around words: without
 * it the parser takes stars beside a bracket for plain ones.
 */
export const cjkEmphasisIfLoaded = syntax.ifLoaded;

/** Draws a block again once the emphasis that it needs can be read. */
export function useCjkEmphasis(text: string): void {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const isMissing = !syntax.ifLoaded() && besideMark.test(text);
  useEffect(() => {
    if (!isMissing) return;
    let isMounted = true;
    // Without it the stars stay, and the next block tries to load it again.
    syntax.load().then(
      () => isMounted && drawAgain(),
      () => undefined,
    );
    return () => {
      isMounted = false;
    };
  }, [isMissing]);
}
