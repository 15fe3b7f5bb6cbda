import { translate, uiLocale } from '../../../i18n/translate';

const formats = new Map<string, Intl.DateTimeFormat>();

// Making one costs more than using it a hundred times.
function format(time: number, name: string, options: Intl.DateTimeFormatOptions): string {
  const key = `${uiLocale()} ${name}`;
  const known = formats.get(key) ?? new Intl.DateTimeFormat(uiLocale(), options);
  formats.set(key, known);
  return known.format(time);
}

const clock = (time: number) =>
  format(time, 'clock', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
const date = (time: number) => format(time, 'date', { day: 'numeric', month: 'short' });

function isSameDay(time: number, now: number, daysAgo: number): boolean {
  const day = new Date(now);
  day.setDate(day.getDate() - daysAgo);
  return new Date(time).toDateString() === day.toDateString();
}

/** The time of day for today, else the date; empty when no time is known. */
export function shortTimeLabel(time: number, now = Date.now()): string {
  if (time === 0) return '';
  return isSameDay(time, now, 0) ? clock(time) : date(time);
}

export const botTimeLabel = (time: number, now = Date.now()): string =>
  isSameDay(time, now, 1) ? translate('Вчера') : shortTimeLabel(time, now);
