/** How near the end, in pixels, counts as reading along. */
const nearEnd = 80;

export interface EndFollower {
  /** Goes to the end and stays there. */
  pin(): void;
  stop(): void;
}

/** Keeps a feed at its end while it grows, unless the reader has scrolled away from there. */
export function stickToEnd(feed: HTMLElement): EndFollower {
  let isAtEnd = true;
  const follow = () => {
    if (isAtEnd) feed.scrollTop = feed.scrollHeight;
  };
  const onScroll = () => {
    isAtEnd = feed.scrollHeight - feed.scrollTop - feed.clientHeight < nearEnd;
  };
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
      observer.disconnect();
      feed.removeEventListener('scroll', onScroll);
    },
  };
}
