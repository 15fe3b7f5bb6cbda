/*
 * Describes a moment by its clock time, with the date unless it is today, and by the time left,
 * rounded up.
 */
import { formatTime, formatTimeOfDay } from '../i18n/formatTime';
import { translate } from '../i18n/translate';

function formatTimeLeft(seconds: number): string {
  if (seconds < 60) return translate('{value0} сек', { value0: seconds });
  if (seconds < 3600) return translate('{value0} мин', { value0: Math.ceil(seconds / 60) });
  // For 7199 seconds the minutes round up to 60, and the cap gives 1 h 59 min.
  return translate('{value0} ч {value1} мин', {
    value0: Math.floor(seconds / 3600),
    value1: Math.min(59, Math.ceil((seconds % 3600) / 60)),
  });
}

/** Formats a point in time and the duration until then. */
export function timeUntil(at: number, now = Date.now()): { when: string; left: string } {
  const isToday = new Date(at).toDateString() === new Date(now).toDateString();
  const date = isToday ? '' : `${formatTime(at, { day: '2-digit', month: '2-digit' })}, `;
  // A moment that has passed counts as one second away.
  const left = formatTimeLeft(Math.max(1, Math.ceil((at - now) / 1000)));
  return { when: date + formatTimeOfDay(at), left };
}
