import { formatters } from './formatTime';
import { renderTextsAgain } from './textTables';

const getToday = () =>
  new Date().toDateString() + new Intl.DateTimeFormat().resolvedOptions().timeZone;

/**
 * Renders all texts again at midnight, and when the device is in another time zone. Returns a
 * function that stops this.
 */
export function watchToday(): () => void {
  let today = getToday();
  const check = () => {
    if (getToday() === today) return;
    today = getToday();
    formatters.clear();
    renderTextsAgain();
  };
  const timer = window.setInterval(check, 60_000);
  document.addEventListener('visibilitychange', check);
  return () => {
    window.clearInterval(timer);
    document.removeEventListener('visibilitychange', check);
  };
}
