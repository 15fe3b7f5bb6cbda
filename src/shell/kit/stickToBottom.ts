import { createScrollAnchor } from './scrollAnchor';
import { trackPress } from './trackPress';

/** A feed that is scrolled this close to its bottom, in pixels, follows new content. */
const nearBottomPx = 80;

export const isNearBottom = (feed: HTMLElement): boolean =>
  feed.scrollHeight - feed.scrollTop - feed.clientHeight < nearBottomPx;

export interface BottomFollower {
  /** Scrolls to the bottom and stays there. */
  scrollToBottom(): void;
  stop(): void;
}

/** Keeps a feed scrolled to the bottom while it grows, unless the reader has scrolled up. */
export function stickToBottom(feed: HTMLElement): BottomFollower {
  let isAtBottom = true;
  let lastScrollTop = feed.scrollTop;
  const scrollAnchor = createScrollAnchor(feed, {
    onPress() {
      isAtBottom = false;
    },
    onSettled() {
      isAtBottom = isNearBottom(feed);
    },
  });
  const follow = () => {
    if (!scrollAnchor.restorePosition() && isAtBottom && !press.isHeld())
      feed.scrollTop = feed.scrollHeight;
    lastScrollTop = feed.scrollTop;
  };
  const onScroll = () => {
    const { scrollTop } = feed;
    // Only scrolling up stops the feed from following. New content also increases the distance to
    // the bottom before this event arrives.
    if (isNearBottom(feed)) isAtBottom = true;
    else if (scrollTop < lastScrollTop) isAtBottom = false;
    lastScrollTop = scrollTop;
  };
  const press = trackPress(feed, follow);
  const observer = new ResizeObserver(follow);
  for (const element of [feed, ...feed.children]) observer.observe(element);
  feed.addEventListener('scroll', onScroll, { passive: true });
  follow();
  return {
    scrollToBottom() {
      isAtBottom = true;
      follow();
    },
    stop() {
      press.stop();
      observer.disconnect();
      scrollAnchor.stop();
      feed.removeEventListener('scroll', onScroll);
    },
  };
}
