/*
 * Finds in a quota error when the quota resets, and shortens time units for display. A duration in
 * words wins over a clock time, which wins over a retry-after number of seconds. The extracted
 * text keeps the units of the message until `localizeTimeUnits` replaces them.
 */
import { isQuotaErrorLine } from './errorLines';

const unitPattern =
  '(?:days|day|d|hours|hour|hrs|hr|h|minutes|minute|mins|min|m|seconds|second|secs|sec|s)';
const durationPattern = new RegExp(
  `(?:resets?|available again|try again)\\s+(?:after|in)\\s+((?:\\d+\\s*${unitPattern}(?![a-z])\\s*,?\\s*(?:and\\s+)?)+)`,
  'i',
);
const resetTimePattern =
  /(?:resets?|available again)\s+(?:at|on)\s+((?:[\d:\-+. ]|T(?=\d)){4,25}(?:[ap]m\b)?(?:\s*(?:UTC|GMT|Z)\b)?)/i;
const retryAfterPattern = /retry[-_ ]?after["':= ]+(\d+)/i;

function formatSeconds(seconds: number): string {
  if (seconds < 60) return `${seconds} s`;
  // Rounding can reach a full hour: 3599 s gives 60 minutes, which the check below turns into "1 h
  // 0 m".
  const minutes = Math.round(seconds / 60);
  return seconds < 3600 && minutes < 60
    ? `${minutes} m`
    : `${Math.floor(minutes / 60)} h ${minutes % 60} m`;
}

/** Returns when the quota in an error message resets, as the message words it. */
export function extractResetTime(value: unknown): string | null {
  if (!isQuotaErrorLine(value)) return null;
  const durationText = durationPattern.exec(value)?.[1];
  if (durationText) {
    // "2 hours and " loses its dangling "and", and "1h30m" becomes "1 h 30 m". The unit pattern in
    // `localizeTimeUnits` needs that space after "h".
    return durationText
      .replace(/(?<![\s,])[\s,]*(?:\band\s+)?$/i, '')
      .replace(/(?<=\d)(?=[a-z])|(?<=[a-z])(?=\d)/gi, ' ')
      .replace(/\s+/g, ' ');
  }
  const time = resetTimePattern.exec(value)?.[1]?.trim();
  if (time) return time;
  const seconds = Number(retryAfterPattern.exec(value)?.[1] ?? 0);
  return seconds > 0 ? formatSeconds(seconds) : null;
}

const shortUnits = {
  en: { d: 'd', h: 'h', m: 'm', s: 's' },
  ru: { d: 'дн', h: 'ч', m: 'мин', s: 'с' },
};

export function localizeTimeUnits(text: string, language: string): string {
  const units = shortUnits[language === 'ru' ? 'ru' : 'en'];
  return text.replace(
    new RegExp(`(\\d+)\\s*(${unitPattern})\\b`, 'gi'),
    (_, count: string, word: string) =>
      `${count} ${units[word.charAt(0).toLowerCase() as keyof typeof units]}`,
  );
}
