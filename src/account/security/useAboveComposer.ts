import { type RefObject, useLayoutEffect } from 'react';

const COMPOSER_SELECTORS =
  'form.composer, .r20a-composer, .composer-wrap, #tolva-composer, .composer-bottom, .composer-caption, .composer-note, .chat-composer-note';
const LEAST_ROOM = 96;
const MEASURED_EVERY_MS = 500;
const TOP = '--seq73-composer-top';

/** The upper edge of what people write in; null where nothing of it is drawn. */
function findComposerTop(): number | null {
  const tops = [...document.querySelectorAll(COMPOSER_SELECTORS)]
    .filter((element) => element.getClientRects().length > 0)
    .map((element) => element.getBoundingClientRect().top);
  return tops.length > 0 ? Math.min(...tops) : null;
}

/** Keeps a floating card above the composer, and out of the way where there is no room for both. */
export function useAboveComposer(card: RefObject<HTMLElement | null>, isShown: boolean): void {
  useLayoutEffect(() => {
    if (!isShown) return;
    const root = document.documentElement;
    const measure = () => {
      const top = findComposerTop();
      if (top === null) root.style.removeProperty(TOP);
      else root.style.setProperty(TOP, `${Math.round(top)}px`);
      const element = card.current;
      if (!element) return;
      const isSqueezed = top !== null && top - element.getBoundingClientRect().top < LEAST_ROOM;
      element.toggleAttribute('data-seq73-pk-squeezed', isSqueezed);
      if (isSqueezed) element.setAttribute('aria-hidden', 'true');
      else element.removeAttribute('aria-hidden');
    };
    measure();
    const sizes = 'ResizeObserver' in window ? new ResizeObserver(measure) : null;
    for (const part of document.querySelectorAll(COMPOSER_SELECTORS)) sizes?.observe(part);
    const timer = setInterval(measure, MEASURED_EVERY_MS);
    window.addEventListener('resize', measure);
    return () => {
      sizes?.disconnect();
      clearInterval(timer);
      window.removeEventListener('resize', measure);
      root.style.removeProperty(TOP);
    };
  }, [card, isShown]);
}
