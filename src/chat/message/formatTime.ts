import { translate, uiLocale } from '../../i18n/translate';

/** The short time of day that every message shows. */
export function formatClock(at: number): string {
  const time = new Date(at);
  return [time.getHours(), time.getMinutes()].map((part) => `${part}`.padStart(2, '0')).join(':');
}

let moments: { locale: string; format: Intl.DateTimeFormat } | undefined;

/** Every message asks for it, and a formatter is slow to make. */
export function formatMoment(at: number): string {
  const locale = uiLocale();
  if (moments?.locale !== locale) {
    const format = new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeStyle: 'medium' });
    moments = { locale, format };
  }
  return moments.format.format(at);
}

const dayNumber = (at: number) => {
  const day = new Date(at);
  return Date.UTC(day.getFullYear(), day.getMonth(), day.getDate()) / 86_400_000;
};

/** The name of a day as it stands between the messages. */
export function formatDay(at: number, now: number): string {
  const daysAgo = dayNumber(now) - dayNumber(at);
  if (daysAgo === 0) return translate('Сегодня');
  if (daysAgo === 1) return translate('Вчера');
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return new Intl.DateTimeFormat(uiLocale(), {
    weekday: daysAgo > 0 && daysAgo < 7 ? 'long' : undefined,
    day: 'numeric',
    month: 'long',
    year: isThisYear ? undefined : 'numeric',
  }).format(at);
}
