import { isUsableTime } from './isUsableTime';
import { translate, uiLocale } from './translate';

/** Each formatter keeps the time zone in which it was created. */
export const formatters = new Map<string, Intl.DateTimeFormat>();

/** Returns an empty string for a time that no date can have. */
export function formatTime(
  at: number,
  options: Intl.DateTimeFormatOptions,
  locale = uiLocale(),
): string {
  if (!isUsableTime(at)) return '';
  // Caches the formatters, because creating one is much slower than using it.
  const key = locale + JSON.stringify(options);
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(locale, options);
  formatters.set(key, formatter);
  return formatter.format(at);
}

export const formatDateAndTime = (at: number): string =>
  formatTime(at, { dateStyle: 'medium', timeStyle: 'medium' });

/** Formats the time of day in the language's own style, such as "02:32 PM" or "14:32". */
export const formatTimeOfDay = (at: number): string =>
  formatTime(at, { hour: '2-digit', minute: '2-digit' });

/** Formats the time of day with 24 hours, such as "14:32". */
export function formatClock(at: number): string {
  if (!isUsableTime(at)) return '';
  const time = new Date(at);
  return [time.getHours(), time.getMinutes()].map((part) => `${part}`.padStart(2, '0')).join(':');
}

/** Returns the local date in the form 2026-12-31. */
export function dateKey(day = new Date()): string {
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return parts.map((part) => `${part}`.padStart(2, '0')).join('-');
}

const getDayNumber = (at: number) => {
  const day = new Date(at);
  return Date.UTC(day.getFullYear(), day.getMonth(), day.getDate()) / 86_400_000;
};

const countDaysAgo = (at: number, now: number) => getDayNumber(now) - getDayNumber(at);

/** Formats the date separator between messages. */
export function formatDay(at: number, now: number): string {
  const days = countDaysAgo(at, now);
  if (days === 0) return translate('Сегодня');
  if (days === 1) return translate('Вчера');
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return formatTime(at, {
    weekday: days > 0 && days < 7 ? 'long' : undefined,
    day: 'numeric',
    month: 'long',
    year: isThisYear ? undefined : 'numeric',
  });
}

/** Returns the time of day for today and the date for other days. Returns an empty string for 0. */
export function shortTimeLabel(
  at: number,
  now = Date.now(),
  date: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'short' },
): string {
  if (at === 0) return '';
  return countDaysAgo(at, now) === 0 ? formatTimeOfDay(at) : formatTime(at, date);
}

export const botTimeLabel = (at: number, now = Date.now()): string =>
  countDaysAgo(at, now) === 1 ? translate('Вчера') : shortTimeLabel(at, now);

/** Like `shortTimeLabel`, but with a numeric date. */
export const shortDateLabel = (at: number, now = Date.now()): string =>
  shortTimeLabel(at, now, { day: '2-digit', month: '2-digit' });
