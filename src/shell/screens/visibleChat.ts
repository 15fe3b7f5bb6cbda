const CHECK_DELAY_MS = 250;

/** Whether the user can see the open chat: a window, a sheet or another page may cover it. */
export function isChatVisible(): boolean {
  const feed = document.querySelector('.chat-feed');
  if (!feed || document.visibilityState !== 'visible') return false;
  const { left, top, width, height } = feed.getBoundingClientRect();
  return feed.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/** Calls `onChange` soon after something has opened or closed that may cover the chat. */
export function watchChatCover(onChange: () => void): () => void {
  let timer = 0;
  // Throttled, not debounced: while an answer streams, the document never stops changing.
  const observer = new MutationObserver(() => {
    timer ||= window.setTimeout(() => {
      timer = 0;
      onChange();
    }, CHECK_DELAY_MS);
  });
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['open', 'data-mobile-tab'],
  });
  document.addEventListener('visibilitychange', onChange);
  return () => {
    observer.disconnect();
    window.clearTimeout(timer);
    document.removeEventListener('visibilitychange', onChange);
  };
}
