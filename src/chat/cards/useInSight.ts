import { type RefObject, useContext, useEffect } from 'react';
import { findScrollParent } from '../../shell/kit/findScrollParent';
import { ChatContext } from '../ChatParts';

/** So much of its beginning may be out of sight: the heading stays, see the styles. */
const mostHidden = 48;

/**
 * Marks a card that waits for an answer while somebody sees it. One that is higher than its place
 * comes with its beginning, where a feed that follows its end would show only the buttons.
 */
export function useInSight(card: RefObject<HTMLElement | null>, isWaiting: boolean): void {
  const feed = useContext(ChatContext)?.feed;
  useEffect(() => {
    const element = card.current;
    if (!isWaiting || !element || typeof IntersectionObserver === 'undefined') return;
    let isFirst = true;
    const observer = new IntersectionObserver((changes) => {
      for (const { isIntersecting, boundingClientRect, intersectionRect } of changes) {
        element.toggleAttribute('data-in-sight', isIntersecting);
        const hidden = intersectionRect.top - boundingClientRect.top;
        const room = findScrollParent(element)?.clientHeight ?? boundingClientRect.height;
        const isTooHigh = boundingClientRect.height > room;
        if (isFirst && isIntersecting && isTooHigh && hidden >= mostHidden) {
          feed?.expectJump();
          element.scrollIntoView({ block: 'start' });
        }
        isFirst = false;
      }
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      element.removeAttribute('data-in-sight');
    };
  }, [card, isWaiting, feed]);
}
