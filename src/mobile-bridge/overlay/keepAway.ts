/** What asks something, or offers it in the same corner. */
const ABOVE = '[aria-modal="true"], .passkey-offer574';
const PAUSE_MS = 120;

const isWriting = (): boolean => document.activeElement?.matches('input, textarea') ?? false;

/** How the page leaves room for the button; its styles stand with the others of the overlay. */
function readPlace(): { away: boolean; over: string } {
  const shell = document.querySelector<HTMLElement>('.app-shell');
  const pane = shell?.dataset.mobileTab ?? 'chat';
  const away =
    document.documentElement.dataset.tma === '1' ||
    pane !== 'chat' ||
    document.querySelector(ABOVE) !== null ||
    // On a phone it would lie on what is being written.
    (isWriting() && window.matchMedia('(max-width: 860px)').matches);
  const composer = document.querySelector('.composer-wrap, .r20a-chat__foot');
  const panel = composer && document.querySelector('.side577');
  const over = panel ? 'beside-panel' : composer ? 'composer' : shell ? 'app' : 'page';
  return { away, over };
}

/**
 * Moves the button out of the way of what the page shows. Styles could tell it as well, but would be
 * worked out anew for the whole page with each keystroke.
 */
export function keepAway(root: HTMLElement): void {
  let timer = 0;
  const look = () => {
    timer = 0;
    const { away, over } = readPlace();
    root.toggleAttribute('data-away', away);
    if (root.dataset.over !== over) root.dataset.over = over;
  };
  const lookSoon = () => {
    if (timer === 0) timer = window.setTimeout(look, PAUSE_MS);
  };
  new MutationObserver(lookSoon).observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-modal', 'data-mobile-tab'],
  });
  document.addEventListener('focusin', look);
  document.addEventListener('focusout', lookSoon);
  window.addEventListener('resize', lookSoon);
  look();
}
