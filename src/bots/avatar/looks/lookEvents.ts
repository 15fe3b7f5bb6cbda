/**
 * Carries look changes between components through one window event.
 */
const changeEvent = 'tolva:mascot-r18';

export function announceLooks(detail: { botId: string } | { pack: string }): void {
  window.dispatchEvent(new CustomEvent(changeEvent, { detail }));
}

/** Hears of changes in this tab and in others. */
export function subscribeToLooks(notify: () => void): () => void {
  window.addEventListener(changeEvent, notify);
  // The browser sends `storage` only to other tabs, so the custom event has to cover this one.
  window.addEventListener('storage', notify);
  return () => {
    window.removeEventListener(changeEvent, notify);
    window.removeEventListener('storage', notify);
  };
}
