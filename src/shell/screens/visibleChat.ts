const CHECK_DELAY_MS = 250;

/**
 * Whether the user can see what is new in the open chat: a window, a sheet or another page may cover
 * it, and the user may be reading older messages.
 */
export function isChatVisible(): boolean {
  const feed = document.querySelector('.chat-feed');
  if (!feed || document.visibilityState !== 'visible') return false;
  const { left, top, bottom, width, height } = feed.getBoundingClientRect();
  const newest = [...feed.querySelectorAll('.message')].at(-1);
  if (newest && newest.getBoundingClientRect().top >= bottom) return false;
  return feed.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/**
 * Calls `onChange` soon after something has opened or closed that may cover the chat, and after the
 * user has scrolled.
 */
export function watchChatCover(onChange: () => void): () => void {
  let timer = 0;
  // Throttled, not debounced: while an answer streams, the document never stops changing.
  const checkSoon = () => {
    timer ||= window.setTimeout(() => {
      timer = 0;
      onChange();
    }, CHECK_DELAY_MS);
  };
  const observer = new MutationObserver(checkSoon);
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['open', 'data-mobile-tab'],
  });
  // The event of a scrolled element does not bubble.
  document.addEventListener('scroll', checkSoon, { capture: true, passive: true });
  document.addEventListener('visibilitychange', onChange);
  return () => {
    observer.disconnect();
    window.clearTimeout(timer);
    document.removeEventListener('scroll', checkSoon, { capture: true });
    document.removeEventListener('visibilitychange', onChange);
  };
}
