import { type RefObject, useContext, useEffect } from 'react';
import { findScrollParent } from '../../shell/kit/findScrollParent';
import { ChatContext } from '../ChatParts';

/**
 * If fewer pixels than this are hidden at the top of a card, the feed does not scroll to its
 * start. The sticky heading stays visible anyway.
 */
const maxHiddenTop = 48;

/**
 * Sets `data-in-sight` on a card that waits for an answer while it is visible. Also scrolls to
 * the start of a card that is taller than the feed, because a feed at its end would show only the
 * buttons.
 */
export function useMarkVisibleCard(card: RefObject<HTMLElement | null>, isWaiting: boolean): void {
  const feed = useContext(ChatContext)?.feed;
  useEffect(() => {
    const element = card.current;
    if (!isWaiting || !element || typeof IntersectionObserver === 'undefined') return;
    let isFirstCheck = true;
    const observer = new IntersectionObserver((changes) => {
      for (const { isIntersecting, boundingClientRect, intersectionRect } of changes) {
        element.toggleAttribute('data-in-sight', isIntersecting);
        const hiddenTop = intersectionRect.top - boundingClientRect.top;
        const visibleHeight = findScrollParent(element)?.clientHeight ?? boundingClientRect.height;
        const isTallerThanFeed = boundingClientRect.height > visibleHeight;
        if (isFirstCheck && isIntersecting && isTallerThanFeed && hiddenTop >= maxHiddenTop) {
          feed?.announceScroll();
          element.scrollIntoView({ block: 'start' });
        }
        isFirstCheck = false;
      }
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      element.removeAttribute('data-in-sight');
    };
  }, [card, isWaiting, feed]);
}
