import { type Box, findButtonPlace } from './findButtonPlace';

/**
 * The attribute of all controls that stay at the lower edge of the window while the page scrolls.
 * The button stands above them.
 */
const PINNED_SELECTOR = '[data-pinned]';
/** Menus and sheets hide the button if they reach its place. */
const SHEET_SELECTOR = '[role="menu"], [role="listbox"], [role="dialog"], [data-sheet]';
const UPDATE_DELAY_MS = 120;
/**
 * The first screen still grows while its parts load, and would move the button away from a finger.
 * So it appears once nothing has been added for a moment, at the latest after `MAX_SETTLE_MS`. The
 * same applies when it has to move.
 */
const SETTLE_MS = 1000;
const MAX_SETTLE_MS = 6000;

const isTyping = (): boolean => document.activeElement?.matches('input, textarea') ?? false;

/** Returns the boxes of the visible elements. */
const measure = (elements: Iterable<Element>): Box[] =>
  [...elements]
    .filter((element) => getComputedStyle(element).visibility !== 'hidden')
    .map((element) => element.getBoundingClientRect())
    .filter(({ width, height }) => width > 0 && height > 0);

/** Returns the distance of the button from the lower edge of the window, or null if it is hidden. */
function getPlace(pinned: Iterable<Element>): number | null {
  const isHidden =
    document.documentElement.dataset.tma === '1' ||
    document.querySelector('[aria-modal="true"]') !== null ||
    // On phones the button would cover the text field.
    (isTyping() && window.matchMedia('(max-width: 860px)').matches);
  if (isHidden) return null;
  const size = { width: document.documentElement.clientWidth, height: window.innerHeight };
  return findButtonPlace(size, measure(pinned), measure(document.querySelectorAll(SHEET_SELECTOR)));
}

/**
 * Calls `show` with the distance of the overlay button from the lower edge of the window, and with
 * null while it is hidden. This is not done with `:has()` in CSS, because the browser would
 * recalculate the styles of the whole page on every keystroke.
 */
export function placeOverlayButton(show: (bottom: number | null) => void): void {
  let timer = 0;
  let settleTimer = 0;
  let latestTimer = 0;
  let isSettled = false;
  /** Where the button was last, also while it is hidden. */
  let place: number | null = null;
  let shown: number | null = null;
  let watched = new Set<Element>();
  // The composer grows with its text.
  const sizes = new ResizeObserver(() => update());

  function watchPinned(): void {
    const pinned = new Set(document.querySelectorAll(PINNED_SELECTOR));
    for (const element of watched) if (!pinned.has(element)) sizes.unobserve(element);
    for (const element of pinned) if (!watched.has(element)) sizes.observe(element);
    watched = pinned;
  }

  function update(): void {
    window.clearTimeout(timer);
    timer = 0;
    watchPinned();
    const next = getPlace(watched);
    if (next !== null && next !== place) {
      place = next;
      if (isSettled) startSettling();
    }
    const visible = isSettled ? next : null;
    if (visible !== shown) show(visible);
    shown = visible;
  }

  function settle(): void {
    window.clearTimeout(settleTimer);
    window.clearTimeout(latestTimer);
    isSettled = true;
    update();
  }

  function waitUntilStill(): void {
    window.clearTimeout(settleTimer);
    settleTimer = window.setTimeout(settle, SETTLE_MS);
  }

  function startSettling(): void {
    isSettled = false;
    waitUntilStill();
    latestTimer = window.setTimeout(settle, MAX_SETTLE_MS);
  }

  const scheduleUpdate = () => {
    if (timer === 0) timer = window.setTimeout(update, UPDATE_DELAY_MS);
  };
  new MutationObserver(() => {
    if (!isSettled) waitUntilStill();
    scheduleUpdate();
  }).observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-modal', 'data-mobile-tab', 'data-pinned', 'data-sheet'],
  });
  document.addEventListener('focusin', update);
  document.addEventListener('focusout', scheduleUpdate);
  // Sheets slide into their place, and some controls leave the edge at the end of their section.
  document.addEventListener('animationend', scheduleUpdate);
  document.addEventListener('scrollend', scheduleUpdate, true);
  window.addEventListener('resize', scheduleUpdate);
  startSettling();
  update();
}
