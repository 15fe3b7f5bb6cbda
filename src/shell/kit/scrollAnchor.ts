/**
 * Controls that expand or collapse content in place. The button that opens the form for a refusal
 * is left out, because that form has to scroll into view.
 */
const TOGGLES =
  'summary, [aria-expanded]:not([aria-haspopup], [data-approval-r12-deny-open]), [data-code-wrap-seq59], [data-menu-raw-r17c]';

/**
 * Controls in the running activity are not kept in place. The activity is at the end of the feed,
 * and its details are only visible if the feed keeps following its end.
 */
const RUNNING_ACTIVITY = '.live-thinking, .tool-stepper-471, .reasoning-seq65-live';

/** The time in ms after which the expanded content has finished rendering. */
const maxExpandMs = 400;

interface ScrollAnchorOptions {
  /** Called before the content expands. */
  onPress: () => void;
  /** Called when the expanded content has reached its final height. */
  onSettled: () => void;
}

export interface ScrollAnchor {
  /** Call it when the feed has grown. Returns whether a clicked control is being kept in place. */
  restorePosition: () => boolean;
  stop: () => void;
}

/** Keeps a control that expands content where the user has clicked it. */
export function createScrollAnchor(
  feed: HTMLElement,
  { onPress, onSettled }: ScrollAnchorOptions,
): ScrollAnchor {
  let anchor: { line: Element; top: number } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const events = new AbortController();
  const options = { capture: true, passive: true, signal: events.signal };

  const release = () => {
    clearTimeout(timer);
    if (!anchor) return;
    anchor = null;
    onSettled();
  };
  const onClick = ({ target }: Event) => {
    const toggle = target instanceof Element ? target.closest(TOGGLES) : null;
    if (!toggle || toggle.closest(RUNNING_ACTIVITY)) return;
    // A menu entry disappears when it is clicked, so its message is kept in place instead.
    const element = toggle.closest('[role="menu"]') ? toggle.closest('.message') : toggle;
    if (!element) return;
    clearTimeout(timer);
    anchor = { line: element, top: element.getBoundingClientRect().top };
    timer = setTimeout(release, maxExpandMs);
    onPress();
  };
  feed.addEventListener('click', onClick, options);
  feed.addEventListener('wheel', release, options);
  feed.addEventListener('touchmove', release, options);

  return {
    restorePosition() {
      if (!anchor?.line.isConnected) return false;
      const moved = anchor.line.getBoundingClientRect().top - anchor.top;
      if (Math.abs(moved) > 0.5) feed.scrollTop += moved;
      return true;
    },
    stop() {
      clearTimeout(timer);
      events.abort();
    },
  };
}
