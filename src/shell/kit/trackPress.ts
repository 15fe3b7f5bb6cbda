/**
 * The time in ms to wait for the click after the finger has left the screen. On touch screens it
 * follows a moment later.
 */
const clickDelayMs = 300;

/**
 * The events that can end a press. Not every press ends with a click. After the context menu has
 * opened, for example, the page gets no more events of the press.
 */
const endEvents = ['click', 'pointerup', 'pointercancel', 'contextmenu'];

export interface PressTracker {
  /**
   * Whether something in the feed is pressed, so that the feed must not scroll. `onRelease` is
   * called when it may scroll again.
   */
  isHeld(): boolean;
  stop(): void;
}

/**
 * Tracks whether something in a feed is pressed. If the feed scrolled meanwhile, the pressed
 * control would move away from the pointer and the click would have no effect.
 */
export function trackPress(feed: HTMLElement, onRelease: () => void): PressTracker {
  const listeners = new AbortController();
  // Listens in the capture phase, because a pressed control may stop its events.
  const options = { capture: true, signal: listeners.signal };
  let isWaiting = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const finish = () => {
    feed.removeAttribute('data-pressed');
    if (isWaiting) onRelease();
    isWaiting = false;
  };
  const press = () => {
    clearTimeout(timer);
    feed.setAttribute('data-pressed', '');
  };
  const release = ({ type }: Event) => {
    clearTimeout(timer);
    timer = setTimeout(finish, type === 'click' ? 0 : clickDelayMs);
  };
  feed.addEventListener('pointerdown', press, options);
  for (const type of endEvents) window.addEventListener(type, release, options);

  return {
    isHeld() {
      const isPressed = feed.hasAttribute('data-pressed');
      isWaiting ||= isPressed;
      return isPressed;
    },
    stop() {
      listeners.abort();
      clearTimeout(timer);
    },
  };
}
