/** What opens and closes a part of a conversation in its own place. A form to fill in has to be seen. */
const FOLDS =
  'summary, [aria-expanded]:not([aria-haspopup], [data-approval-r12-deny-open]), [data-code-wrap-seq59], [data-menu-raw-r17c]';

/** The running work stands last: what it unfolds is only seen where the feed follows its end. */
const RUNNING = '.live-thinking, .tool-stepper-471, .reasoning-seq65-live';

/** How long it takes at most until all that was unfolded stands there. */
const unfoldMs = 400;

interface FoldWatcher {
  /** Before anything unfolds. */
  onPress: () => void;
  /** Once it has its place. */
  onSettled: () => void;
}

export interface HeldFold {
  /** To be called when the feed has grown. Tells whether a pressed line holds its place right now. */
  putBack: () => boolean;
  stop: () => void;
}

/** Keeps the line that unfolds something where it was pressed. */
export function holdFold(feed: HTMLElement, { onPress, onSettled }: FoldWatcher): HeldFold {
  let held: { line: Element; top: number } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const events = new AbortController();
  const options = { capture: true, passive: true, signal: events.signal };

  const letGo = () => {
    clearTimeout(timer);
    if (!held) return;
    held = null;
    onSettled();
  };
  const press = ({ target }: Event) => {
    const fold = target instanceof Element ? target.closest(FOLDS) : null;
    if (!fold || fold.closest(RUNNING)) return;
    // The entry of a menu is gone at once; its message stays.
    const line = fold.closest('[role="menu"]') ? fold.closest('.message') : fold;
    if (!line) return;
    clearTimeout(timer);
    held = { line, top: line.getBoundingClientRect().top };
    timer = setTimeout(letGo, unfoldMs);
    onPress();
  };
  feed.addEventListener('click', press, options);
  feed.addEventListener('wheel', letGo, options);
  feed.addEventListener('touchmove', letGo, options);

  return {
    putBack() {
      if (!held?.line.isConnected) return false;
      const moved = held.line.getBoundingClientRect().top - held.top;
      if (Math.abs(moved) > 0.5) feed.scrollTop += moved;
      return true;
    },
    stop() {
      clearTimeout(timer);
      events.abort();
    },
  };
}
