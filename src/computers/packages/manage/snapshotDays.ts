import { formatClock, formatDay, formatTime } from '../../../i18n/formatTime';
import { translate, uiLocale } from '../../../i18n/translate';
import type { PackageSnapshot } from '../packageRecords';

const HOUR = 3_600_000;

const getRelativeDays = () => [translate('Сегодня'), translate('Вчера')];

/** Formats the time of a snapshot, for example "Yesterday, 03:00" or "Mon, Dec 21, 03:00". */
export function formatSnapshotDay(at: number, now = Date.now()): string {
  const day = formatDay(at, now);
  const date = { weekday: 'short', day: 'numeric', month: 'short' } as const;
  return `${getRelativeDays().includes(day) ? day : formatTime(at, date)}, ${formatClock(at)}`;
}

/** Starts a relative day with a lowercase letter, for the middle of a sentence. */
export function toMidSentence(label: string): string {
  const isRelative = getRelativeDays().some((day) => label.startsWith(`${day},`));
  return isRelative ? label.charAt(0).toLocaleLowerCase(uiLocale()) + label.slice(1) : label;
}

/**
 * Preselects yesterday's snapshot. If there is none, the newest one that is at least 12 hours old
 * is the best guess for a state before the problem.
 */
export function pickDefaultSnapshot(
  snapshots: PackageSnapshot[],
  now = Date.now(),
): PackageSnapshot | undefined {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const yesterday = new Date(now).setHours(-24, 0, 0, 0);
  return (
    snapshots.find(({ createdAt }) => createdAt >= yesterday && createdAt < today) ??
    snapshots.find(({ createdAt }) => createdAt <= now - 12 * HOUR) ??
    snapshots[0]
  );
}
