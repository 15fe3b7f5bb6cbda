/*
 * Asks the page to open the settings, then looks for the Telegram panel at short intervals, since
 * it appears some time after the event. Once found, the panel is scrolled into view and marked for
 * a moment.
 */
import { emitPageEvent } from '../../engine/pageEvents';

const FIRST_CHECK_MS = 60;
const CHECK_INTERVAL_MS = 100;
/**
 * The last check comes 60 + 24 × 100 = 2460 ms after the call; then the search ends silently.
 */
const MAX_CHECKS = 25;
const HIGHLIGHT_MS = 2400;

const phoneRowSelector =
  '[data-mobile-settings-row="messengers_apps"], [data-settings-r13-row="messengers"]';

/**
 * Opens the settings and scrolls to the Telegram bridge. On phones the bridge is one level
 * deeper.
 */
export function openTelegramBridgeSettings(): void {
  emitPageEvent('tolva:open-settings', { tab: 'appearance' });
  // The row may still be there at the next check, and a second click could disturb the opening.
  let hasClickedRow = false;
  let checks = 0;
  const check = () => {
    checks += 1;
    const panel = document.querySelector<HTMLElement>('[data-seq84-tg-bridge]');
    if (panel) {
      panel.scrollIntoView({ behavior: 'smooth', block: 'start' });
      panel.dataset.seq93Focus = 'true';
      // Removing the data attribute ends the highlight.
      setTimeout(() => delete panel.dataset.seq93Focus, HIGHLIGHT_MS);
      return;
    }
    const row = hasClickedRow ? null : document.querySelector<HTMLElement>(phoneRowSelector);
    if (row) {
      hasClickedRow = true;
      row.click();
    }
    if (checks < MAX_CHECKS) setTimeout(check, CHECK_INTERVAL_MS);
  };
  setTimeout(check, FIRST_CHECK_MS);
}
