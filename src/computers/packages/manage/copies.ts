import { formatClock, formatDay, formatTime } from '../../../i18n/formatTime';
import { translate, uiLocale } from '../../../i18n/translate';
import type { PackageSnapshot } from '../records';

const HOUR = 3_600_000;

const nearDays = () => [translate('Сегодня'), translate('Вчера')];

/** "Yesterday, 03:00" or "Mon, Dec 21, 03:00". */
export function formatCopyDay(at: number, now = Date.now()): string {
  const day = formatDay(at, now);
  const date = { weekday: 'short', day: 'numeric', month: 'short' } as const;
  return `${nearDays().includes(day) ? day : formatTime(at, date)}, ${formatClock(at)}`;
}

/** The same in the middle of a sentence. */
export function withinSentence(label: string): string {
  const isNear = nearDays().some((day) => label.startsWith(`${day},`));
  return isNear ? label.charAt(0).toLocaleLowerCase(uiLocale()) + label.slice(1) : label;
}

/** The copy that most people want back: yesterday's, else one from before whatever went wrong. */
export function pickCopy(copies: PackageSnapshot[], now = Date.now()): PackageSnapshot | undefined {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const yesterday = new Date(now).setHours(-24, 0, 0, 0);
  return (
    copies.find(({ createdAt }) => createdAt >= yesterday && createdAt < today) ??
    copies.find(({ createdAt }) => createdAt <= now - 12 * HOUR) ??
    copies[0]
  );
}
