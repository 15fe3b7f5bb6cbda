import { emitPageEvent } from '../../engine/pageEvents';

const FIRST_LOOK_MS = 60;
const LOOK_EVERY_MS = 100;
const MOST_LOOKS = 25;
const MARKED_MS = 2400;

const phoneRow =
  '[data-mobile-settings-row="messengers_apps"], [data-settings-r13-row="messengers"]';

/** Opens the settings at the Telegram bridge, which the settings of a phone keep a row deeper. */
export function openTelegramBridgeSettings(): void {
  emitPageEvent('tolva:open-settings', { tab: 'appearance' });
  let hasPressed = false;
  let looks = 0;
  const look = () => {
    looks += 1;
    const panel = document.querySelector<HTMLElement>('[data-seq84-tg-bridge]');
    if (panel) {
      panel.scrollIntoView({ behavior: 'smooth', block: 'start' });
      panel.dataset.seq93Focus = 'true';
      setTimeout(() => delete panel.dataset.seq93Focus, MARKED_MS);
      return;
    }
    const row = hasPressed ? null : document.querySelector<HTMLElement>(phoneRow);
    if (row) {
      hasPressed = true;
      row.click();
    }
    if (looks < MOST_LOOKS) setTimeout(look, LOOK_EVERY_MS);
  };
  setTimeout(look, FIRST_LOOK_MS);
}
