import { type RefObject, useLayoutEffect, useState } from 'react';
import { useMobileV4 } from '../../shell/device/useMobileV4';

const COMPOSER_SELECTORS =
  'form.composer, .r20a-chat__foot, .composer-wrap, .agent-zone-r17f, #tolva-composer, .composer-bottom, .composer-caption, .composer-note, .chat-composer-note';
const OTHER_OFFERS = '.r19-dock, .provider-onboarding';
const LEAST_ROOM = 96;
const FEED_SELECTORS = '.chat-feed, .r20a-chat__list';
const MEASURED_EVERY_MS = 500;
const TOP = '--seq73-composer-top';
const COVERED = '--passkey-offer-room';

/** The upper edge of what people write in; null where nothing of it is drawn. */
function findComposerTop(): number | null {
  const tops = [...document.querySelectorAll(COMPOSER_SELECTORS)]
    .filter(isDrawn)
    .map((element) => element.getBoundingClientRect().top);
  return tops.length > 0 ? Math.min(...tops) : null;
}

const isDrawn = (element: Element): boolean => element.getClientRects().length > 0;

/** How much of the conversation the card covers at its end. */
function measureCovered(card: DOMRect): number {
  const feed = document.querySelector(FEED_SELECTORS);
  const words = feed?.firstElementChild?.getBoundingClientRect();
  if (!feed || !words || words.right <= card.left) return 0;
  return Math.max(0, feed.getBoundingClientRect().bottom - card.top);
}

/**
 * Keeps a floating card above the composer, and says when it is out of place there. The conversation ends
 * above the card; see its styles.
 */
export function useAboveComposer(card: RefObject<HTMLElement | null>, isShown: boolean): boolean {
  const isPhone = useMobileV4();
  const [isOut, setIsOut] = useState(false);
  useLayoutEffect(() => {
    if (!isShown) return;
    const root = document.documentElement;
    const measure = () => {
      const top = findComposerTop();
      if (top === null) root.style.removeProperty(TOP);
      else root.style.setProperty(TOP, `${Math.round(top)}px`);
      const element = card.current;
      if (!element) return;
      const box = element.getBoundingClientRect();
      const isSqueezed = top !== null && top - box.top < LEAST_ROOM;
      // On a phone the cards of two offers would lie on each other.
      const isSecond = isPhone && [...document.querySelectorAll(OTHER_OFFERS)].some(isDrawn);
      const isNowOut = isSqueezed || isSecond;
      root.style.setProperty(COVERED, `${isNowOut ? 0 : Math.round(measureCovered(box))}px`);
      setIsOut(isNowOut);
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
      root.style.removeProperty(COVERED);
    };
  }, [card, isShown, isPhone]);
  return isOut;
}
