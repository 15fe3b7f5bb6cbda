import { dateKey } from '../../i18n/formatTime';
import type { Language } from '../../i18n/translate';
import { type StarterSignals, toIsoTime } from './signals';
import type { StarterStatus } from './status';

export const starterResetAt = (status: StarterStatus, signals: StarterSignals): string | null =>
  signals.resetsAt ?? (status.available ? toIsoTime(status.dailyResetAtUtc) : null);

/** Returns a text such as "today at 21:00", in the time zone of this device. */
export function starterResetText(
  iso: string | null,
  language: Language,
  now = new Date(),
): string | null {
  if (iso === null || Number.isNaN(Date.parse(iso))) return null;
  const at = new Date(iso);
  const isToday = dateKey(at) === dateKey(now);
  const time = at.toLocaleTimeString(language === 'ru' ? 'ru-RU' : 'en-US', {
    hour: '2-digit',
    minute: '2-digit',
  });
  if (language === 'ru') return `${isToday ? 'сегодня' : 'завтра'} в ${time}`;
  return `${isToday ? 'today' : 'tomorrow'} at ${time}`;
}

/** Returns the time at which the daily allowance resets. The default is midnight. */
export function utcTime(iso: string | null): string {
  const at = toIsoTime(iso);
  return `${at ? at.slice(11, 16) : '00:00'} UTC`;
}
