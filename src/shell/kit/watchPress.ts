/** On a touch screen the click comes after the finger has left, and later when the page is busy. */
const clickMs = 300;

/** Not every press ends in a click, and the browser's own menu keeps the rest of it. */
const ends = ['click', 'pointerup', 'pointercancel', 'contextmenu'];

export interface Press {
  /** Whether the feed has to wait. It is told when it may go on. */
  isHeld(): boolean;
  stop(): void;
}

/**
 * A feed that moves on while something in it is pressed takes it away from under the pointer, and the
 * click leads nowhere.
 */
export function watchPress(feed: HTMLElement, goOn: () => void): Press {
  const end = new AbortController();
  // Whatever is pressed may keep its events to itself.
  const options = { capture: true, signal: end.signal };
  let isAwaited = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const letGo = () => {
    feed.removeAttribute('data-pressed');
    if (isAwaited) goOn();
    isAwaited = false;
  };
  const press = () => {
    clearTimeout(timer);
    feed.setAttribute('data-pressed', '');
  };
  const release = ({ type }: Event) => {
    clearTimeout(timer);
    timer = setTimeout(letGo, type === 'click' ? 0 : clickMs);
  };
  feed.addEventListener('pointerdown', press, options);
  for (const type of ends) window.addEventListener(type, release, options);

  return {
    isHeld() {
      const isPressed = feed.hasAttribute('data-pressed');
      isAwaited ||= isPressed;
      return isPressed;
    },
    stop() {
      end.abort();
      clearTimeout(timer);
    },
  };
}
