/**
 * The elements that hide the overlay button: dialogs, and the offer to create a passkey, which
 * appears in the same corner.
 */
const COVERING_SELECTOR = '[aria-modal="true"], .passkey-offer574';
const UPDATE_DELAY_MS = 120;
/**
 * The first screen still grows while its parts load, and would move the button away from a finger.
 * So it appears once nothing has been added for a moment, at the latest after `MAX_SETTLE_MS`.
 */
const SETTLE_MS = 1000;
const MAX_SETTLE_MS = 6000;

const isTyping = (): boolean => document.activeElement?.matches('input, textarea') ?? false;

/**
 * Returns whether the overlay button is hidden, and which part of the page it avoids.
 * `overlay.css` contains the matching styles.
 */
function getPlacement(): { away: boolean; over: string } {
  const shell = document.querySelector<HTMLElement>('.app-shell');
  const pane = shell?.dataset.mobileTab ?? 'chat';
  const away =
    document.documentElement.dataset.tma === '1' ||
    pane !== 'chat' ||
    document.querySelector(COVERING_SELECTOR) !== null ||
    // On phones the button would cover the text field.
    (isTyping() && window.matchMedia('(max-width: 860px)').matches);
  const composer = document.querySelector('.composer-wrap, .r20a-chat__foot');
  const panel = composer && document.querySelector('.side577');
  const over = panel ? 'beside-panel' : composer ? 'composer' : shell ? 'app' : 'page';
  return { away, over };
}

/**
 * Hides or moves the overlay button when it would cover other controls. This is not done with
 * `:has()` in CSS, because the browser would recalculate the styles of the whole page on every
 * keystroke.
 */
export function placeOverlayButton(root: HTMLElement): void {
  let timer = 0;
  let settleTimer = 0;
  let isSettled = false;
  const update = () => {
    timer = 0;
    const { away, over } = getPlacement();
    root.toggleAttribute('data-away', away || !isSettled);
    if (root.dataset.over !== over) root.dataset.over = over;
  };
  const scheduleUpdate = () => {
    if (timer === 0) timer = window.setTimeout(update, UPDATE_DELAY_MS);
  };
  const settle = () => {
    isSettled = true;
    update();
  };
  const waitUntilSettled = () => {
    window.clearTimeout(settleTimer);
    settleTimer = window.setTimeout(settle, SETTLE_MS);
  };
  const handleChange = () => {
    if (!isSettled) waitUntilSettled();
    scheduleUpdate();
  };
  new MutationObserver(handleChange).observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-modal', 'data-mobile-tab'],
  });
  document.addEventListener('focusin', update);
  document.addEventListener('focusout', scheduleUpdate);
  window.addEventListener('resize', scheduleUpdate);
  waitUntilSettled();
  window.setTimeout(settle, MAX_SETTLE_MS);
  update();
}
