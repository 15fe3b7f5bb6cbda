const heights = ['--mobile-vvh-w1', '--tolva-vvh'];
const offset = '--tolva-vv-top';
/**
 * A phone shows less than this height while its keyboard is open, and more without it. In pixels.
 */
const smallHeight = 520;
/**
 * If the keyboard is open, it reduces the visible height by at least this much, in pixels.
 * Browser bars take up less.
 */
export const minKeyboardHeight = 120;
/** If the feed was scrolled this close to its end, in pixels, it stays at its end. */
const followDistance = 160;

function keepFeedAtEnd(): void {
  const feed = document.querySelector('.app-shell--mobile-w1 .chat-feed');
  // A focused field in the feed stays where the user sees it.
  if (!feed || feed.contains(document.activeElement)) return;
  const distance = feed.scrollHeight - feed.scrollTop - feed.clientHeight;
  if (distance < followDistance) feed.scrollTop = feed.scrollHeight;
}

/**
 * Returns a function that tells whether the keyboard reduces the visible height. A text field can
 * keep the focus after the keyboard has closed.
 */
function createHeightCheck(viewport: VisualViewport): () => boolean {
  let width = 0;
  let fullHeight = 0;
  let isReduced = false;
  return () => {
    if (window.innerWidth !== width) {
      width = window.innerWidth;
      // The keyboard stays open when the phone is turned. It is closed once the height grows.
      fullHeight = isReduced ? viewport.height + minKeyboardHeight + 1 : 0;
    }
    fullHeight = Math.max(fullHeight, viewport.height, window.innerHeight);
    isReduced = fullHeight - viewport.height > minKeyboardHeight;
    return isReduced;
  };
}

/**
 * Writes the area that the keyboard leaves visible into CSS properties. Returns a function that
 * stops this.
 */
export function trackVisualViewport(viewport: VisualViewport): () => void {
  const root = document.documentElement;
  let frame = 0;
  const isHeightReduced = createHeightCheck(viewport);
  const write = () => {
    for (const name of heights) root.style.setProperty(name, `${Math.round(viewport.height)}px`);
    // Changes the layout only once the keyboard has opened. Before that, the finger is still on
    // the field, which must not move.
    root.toggleAttribute('data-room-is-scarce', viewport.height < smallHeight);
    root.toggleAttribute('data-height-is-reduced', isHeightReduced());
    root.style.setProperty(offset, `${Math.max(0, Math.round(viewport.offsetTop))}px`);
    keepFeedAtEnd();
  };
  const writeSoon = () => {
    window.cancelAnimationFrame(frame);
    frame = window.requestAnimationFrame(write);
  };

  root.dataset.tolvaKbd = 'true';
  write();
  viewport.addEventListener('resize', writeSoon);
  viewport.addEventListener('scroll', writeSoon);
  return () => {
    window.cancelAnimationFrame(frame);
    viewport.removeEventListener('resize', writeSoon);
    viewport.removeEventListener('scroll', writeSoon);
    for (const name of [...heights, offset]) root.style.removeProperty(name);
    root.removeAttribute('data-room-is-scarce');
    root.removeAttribute('data-height-is-reduced');
    delete root.dataset.tolvaKbd;
  };
}
