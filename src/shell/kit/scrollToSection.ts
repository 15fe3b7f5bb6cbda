/**
 * The page corrects its scroll position for this long, because the sections above the target may
 * still be loading.
 */
const LOAD_TIMEOUT_MS = 3000;

/** A section may appear this late, because its page may still be loading. */
const MAX_WAIT_MS = 10_000;

/**
 * Scrolls a section into view and focuses it. Keeps it in view while the sections above it load,
 * unless the user scrolls or presses something.
 */
export function scrollToSection(
  id: string,
  block: ScrollLogicalPosition = 'start',
  deadline = Date.now() + MAX_WAIT_MS,
): void {
  requestAnimationFrame(() => {
    const section = document.getElementById(id);
    if (!section?.parentElement) {
      if (Date.now() < deadline) scrollToSection(id, block, deadline);
      return;
    }
    section.scrollIntoView({ block, behavior: 'smooth' });
    section.focus({ preventScroll: true });
    let isFirst = true;
    const observer = new ResizeObserver(() => {
      if (!isFirst) section.scrollIntoView({ block });
      isFirst = false;
    });
    observer.observe(section.parentElement);
    const signal = AbortSignal.timeout(LOAD_TIMEOUT_MS);
    const stop = () => observer.disconnect();
    signal.addEventListener('abort', stop);
    for (const type of ['wheel', 'touchmove', 'pointerdown', 'keydown']) {
      window.addEventListener(type, stop, { signal, passive: true });
    }
  });
}
