import { type RefObject, useLayoutEffect, useState } from 'react';
import { useMobileV4 } from '../../shell/device/useMobileV4';

const COMPOSER_SELECTORS =
  'form.composer, .r20a-chat__foot, .composer-wrap, .agent-zone-r17f, #tolva-composer, .composer-bottom, .composer-caption, .composer-note, .chat-composer-note';
const WHOLE_COMPOSER_SELECTORS = '.composer-wrap, .r20a-chat__foot';
const OTHER_CARD_SELECTORS = '.r19-dock, .provider-onboarding';
const MIN_SPACE_PX = 96;
const FEED_SELECTORS = '.chat-feed, .r20a-chat__list';
const MEASURE_INTERVAL_MS = 500;
const TOP_PROPERTY = '--seq73-composer-top';
const COVERED_PROPERTY = '--passkey-offer-room';

/**
 * How many pixels of the composer have no space in the chat, because the conversation leaves space
 * empty for the card and the banners.
 */
function measureCutOff(): number {
  const composer = document.querySelector(WHOLE_COMPOSER_SELECTORS);
  const chat = composer?.parentElement;
  if (!composer || !chat) return 0;
  const bottom = composer.getBoundingClientRect().top + composer.scrollHeight;
  return Math.max(0, bottom - chat.getBoundingClientRect().bottom);
}

/** The top edge in pixels that the whole composer needs, or null if no part of it is visible. */
function findComposerTop(): number | null {
  const tops = [...document.querySelectorAll(COMPOSER_SELECTORS)]
    .filter(isVisible)
    .map((element) => element.getBoundingClientRect().top);
  return tops.length > 0 ? Math.min(...tops) - measureCutOff() : null;
}

const isVisible = (element: Element): boolean => element.getClientRects().length > 0;

/**
 * How many pixels at the end of the conversation the card covers. Infinite if the card does not fit
 * between the composer and the header with its banners.
 */
function measureCovered(card: DOMRect): number {
  const feed = document.querySelector(FEED_SELECTORS);
  const content = feed?.firstElementChild?.getBoundingClientRect();
  if (!feed || !content || content.right <= card.left) return 0;
  const { top, bottom } = feed.getBoundingClientRect();
  // The top border of the feed is as high as the banners.
  return card.top < top + feed.clientTop ? Infinity : Math.max(0, bottom - card.top);
}

/**
 * Keeps a floating card above the composer. Returns true if the card has no space there. The CSS
 * variable `--passkey-offer-room` holds the height that the card covers, so that the conversation
 * can leave this space empty.
 */
export function usePositionAboveComposer(
  card: RefObject<HTMLElement | null>,
  isShown: boolean,
): boolean {
  const isPhone = useMobileV4();
  const [isHidden, setIsHidden] = useState(false);
  useLayoutEffect(() => {
    if (!isShown) return;
    const root = document.documentElement;
    const measure = () => {
      const top = findComposerTop();
      if (top === null) root.style.removeProperty(TOP_PROPERTY);
      else root.style.setProperty(TOP_PROPERTY, `${Math.round(top)}px`);
      const element = card.current;
      if (!element) return;
      const box = element.getBoundingClientRect();
      const covered = measureCovered(box);
      const hasNoSpace = covered === Infinity || (top !== null && top - box.top < MIN_SPACE_PX);
      // On a phone, the cards of two offers would overlap.
      const isOverlapping =
        isPhone && [...document.querySelectorAll(OTHER_CARD_SELECTORS)].some(isVisible);
      const isNowHidden = hasNoSpace || isOverlapping;
      root.style.setProperty(COVERED_PROPERTY, `${isNowHidden ? 0 : Math.round(covered)}px`);
      setIsHidden(isNowHidden);
    };
    measure();
    const sizes = 'ResizeObserver' in window ? new ResizeObserver(measure) : null;
    for (const part of document.querySelectorAll(COMPOSER_SELECTORS)) sizes?.observe(part);
    const timer = setInterval(measure, MEASURE_INTERVAL_MS);
    window.addEventListener('resize', measure);
    return () => {
      sizes?.disconnect();
      clearInterval(timer);
      window.removeEventListener('resize', measure);
      root.style.removeProperty(TOP_PROPERTY);
      root.style.removeProperty(COVERED_PROPERTY);
    };
  }, [card, isShown, isPhone]);
  return isHidden;
}
