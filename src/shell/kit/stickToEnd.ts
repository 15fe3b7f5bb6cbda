import { holdFold } from './holdFold';
import { watchPress } from './watchPress';

/** How near the end, in pixels, counts as reading along. */
const nearEnd = 80;

export const isNearEnd = (feed: HTMLElement): boolean =>
  feed.scrollHeight - feed.scrollTop - feed.clientHeight < nearEnd;

export interface EndFollower {
  /** Goes to the end and stays there. */
  pin(): void;
  stop(): void;
}

/** Keeps a feed at its end while it grows, unless the reader has scrolled away from there. */
export function stickToEnd(feed: HTMLElement): EndFollower {
  let isAtEnd = true;
  let last = feed.scrollTop;
  const fold = holdFold(feed, {
    onPress() {
      isAtEnd = false;
    },
    onSettled() {
      isAtEnd = isNearEnd(feed);
    },
  });
  const follow = () => {
    if (!fold.putBack() && isAtEnd && !press.isHeld()) feed.scrollTop = feed.scrollHeight;
    last = feed.scrollTop;
  };
  const onScroll = () => {
    const { scrollTop } = feed;
    // Only the way up leads away: the end also moves off when something is added before this event.
    if (isNearEnd(feed)) isAtEnd = true;
    else if (scrollTop < last) isAtEnd = false;
    last = scrollTop;
  };
  const press = watchPress(feed, follow);
  const observer = new ResizeObserver(follow);
  for (const element of [feed, ...feed.children]) observer.observe(element);
  feed.addEventListener('scroll', onScroll, { passive: true });
  follow();
  return {
    pin() {
      isAtEnd = true;
      follow();
    },
    stop() {
      press.stop();
      observer.disconnect();
      fold.stop();
      feed.removeEventListener('scroll', onScroll);
    },
  };
}
