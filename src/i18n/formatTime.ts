import { translate, uiLocale } from './translate';

const formats = new Map<string, Intl.DateTimeFormat>();

/** A time as the language of the interface writes it. */
export function formatTime(
  at: number,
  options: Intl.DateTimeFormatOptions,
  locale = uiLocale(),
): string {
  // Lists ask for many, and a formatter costs more to make than to use a hundred times.
  const key = locale + JSON.stringify(options);
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options);
  formats.set(key, format);
  return format.format(at);
}

export const formatMoment = (at: number): string =>
  formatTime(at, { dateStyle: 'medium', timeStyle: 'medium' });

/** The time of day as the language writes it: 02:32 PM, 14:32. */
export const formatHour = (at: number): string =>
  formatTime(at, { hour: '2-digit', minute: '2-digit' });

/** The time of day, its hours from 0 to 23. */
export function formatClock(at: number): string {
  const time = new Date(at);
  return [time.getHours(), time.getMinutes()].map((part) => `${part}`.padStart(2, '0')).join(':');
}

/** A day of this device, as 2026-12-31. */
export function dateKey(day = new Date()): string {
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return parts.map((part) => `${part}`.padStart(2, '0')).join('-');
}

const dayNumber = (at: number) => {
  const day = new Date(at);
  return Date.UTC(day.getFullYear(), day.getMonth(), day.getDate()) / 86_400_000;
};

const daysAgo = (at: number, now: number) => dayNumber(now) - dayNumber(at);

/** The name of a day as it stands between the messages. */
export function formatDay(at: number, now: number): string {
  const days = daysAgo(at, now);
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

/** The time of day for today, else the date; empty when no time is known. */
export function shortTimeLabel(
  at: number,
  now = Date.now(),
  date: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'short' },
): string {
  if (at === 0) return '';
  return daysAgo(at, now) === 0 ? formatHour(at) : formatTime(at, date);
}

export const botTimeLabel = (at: number, now = Date.now()): string =>
  daysAgo(at, now) === 1 ? translate('Вчера') : shortTimeLabel(at, now);

/** As `shortTimeLabel`, with the date in numbers. */
export const shortDateLabel = (at: number, now = Date.now()): string =>
  shortTimeLabel(at, now, { day: '2-digit', month: '2-digit' });
